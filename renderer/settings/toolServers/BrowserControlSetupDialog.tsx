/*
 * Leads the user through the extension's set-up: download it, load it in the browser, copy the
 * token. The token and the folder's path are asked for separately over the bridge, so one can be
 * ready before the other, and the button that needs a value is disabled until it is there. The
 * download belongs to the parent, which passes in its state and the callback that starts it.
 */
import { type ReactNode, useState } from 'react';
import { useTranslation } from '../../language';
import { dataOf, showInFolder, useLoaded } from '../../stores';
import { Button, CloudDownloadIcon, Dialog, FolderIcon, TickIcon, useExpiry } from '../../widgets';

/**
 * Put into the instructions as plain words, for the user to open by hand.
 */
const EXTENSIONS_PAGE = 'chrome://extensions';
const COPIED_SHOWN_MS = 2000;

interface BrowserControlSetupDialogProps {
  /**
   * Held by the parent, so a running download and its error outlast the closing of this dialog.
   */
  download: { isRunning: boolean; error?: string };
  onDownload: () => void;
  onClose: () => void;
}

/** Three steps that bring the studio's extension into the user's browser. */
export function BrowserControlSetupDialog({ download, onDownload, onClose }: BrowserControlSetupDialogProps) {
  const { t } = useTranslation();
  // Puts the common prefix before a key: text('load') reads browserControl.setup.load.
  const text = (key: string, values?: Record<string, string>) => t(`browserControl.setup.${key}`, values);
  const loadedToken = useLoaded('token', async () => dataOf(await appBridge.mcp.getBrowserToken(), '').token);
  const loadedPath = useLoaded('path', async () => dataOf(await appBridge.mcp.getExtensionPath(), '').path);
  // Any state but 'ready' gives an empty text, and with it a disabled button below; the same goes
  // for the path.
  const token = loadedToken.state === 'ready' ? loadedToken.value : '';
  const path = loadedPath.state === 'ready' ? loadedPath.value : '';

  return (
    <Dialog
      title={text('title')}
      subtitle={text('text')}
      width={560}
      onClose={onClose}
      footer={
        <Button size="large" tone="primary" onClick={onClose}>
          {text('done')}
        </Button>
      }
    >
      <ol className="browser-setup">
        <Step title={text('download')}>
          <Button size="large" disabled={download.isRunning} onClick={onDownload}>
            <CloudDownloadIcon />
            {text(download.isRunning ? 'downloading' : 'downloadZip')}
          </Button>
          <p>{text('downloadHint')}</p>
          {download.error && (
            <p className="tl-field__error" role="alert">
              {download.error}
            </p>
          )}
        </Step>
        <Step title={text('load')}>
          <ol>
            <li>{text('open', { address: EXTENSIONS_PAGE })}</li>
            <li>{text('developerMode')}</li>
            <li>{text('loadUnpacked')}</li>
            <li>{text('chooseFolder')}</li>
          </ol>
          <Button size="large" disabled={!path} onClick={() => showInFolder({ path })}>
            <FolderIcon />
            {text('showFolder')}
          </Button>
        </Step>
        <Step title={text('token')}>
          <p>{text('tokenText')}</p>
          <Token token={token} />
        </Step>
      </ol>
    </Dialog>
  );
}

/**
 * Renders a list item, so it has to stand directly inside the dialog's ordered list.
 */
function Step({ title, children }: { title: string; children: ReactNode }) {
  return (
    <li>
      <h3>{title}</h3>
      {children}
    </li>
  );
}

/**
 * When the clipboard refuses, the rejection is swallowed and the button keeps its words; the token
 * stays on screen to be copied by hand.
 */
function Token({ token }: { token: string }) {
  const { t } = useTranslation();
  // An object rather than true: a second copy while the tick still shows sets a new object, which
  // React sees as a change, whereas true after true would be none.
  const [copied, setCopied] = useState<object>();
  useExpiry(copied, COPIED_SHOWN_MS, () => setCopied(undefined));
  return (
    <div className="browser-setup__token">
      <code>{token}</code>
      <Button
        size="large"
        disabled={!token}
        onClick={() =>
          navigator.clipboard.writeText(token).then(
            () => setCopied({}),
            () => undefined,
          )
        }
      >
        {copied && <TickIcon />}
        {t(copied ? 'browserControl.setup.copied' : 'browserControl.setup.copy')}
      </Button>
    </div>
  );
}
