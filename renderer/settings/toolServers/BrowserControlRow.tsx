/*
 * Fills a ListedServer with what is special to the browser server: a status detail, extra buttons
 * and a log that opens underneath. useBrowserControl is given the connection sign and supplies the
 * status, the log lines and the extension download. The component itself keeps two flags, for the
 * open log and the open set-up dialog. Row and dialog are handed the same download state, so a
 * download begun in one shows in the other.
 */
import { useEffect, useState } from 'react';
import { useLocation } from 'react-router';
import { useTranslation } from '../../language';
import { BROWSER_MCP_SYNC_EVENT } from '../../stores';
import { Badge, Button, Notice } from '../../widgets';
import { BrowserControlSetupDialog } from './BrowserControlSetupDialog';
import { ListedServer, type ListedServerProps } from './ListedServer';
import { Lines } from './ServerRow';
import { useBrowserControl } from './useBrowserControl';

/**
 * Limits the lines that are drawn; the badge on the log button still counts them all.
 */
const SHOWN_LINES = 50;

interface BrowserControlRowProps extends ListedServerProps {
  /** Connects the server at this address. */
  onConnect: (url: string) => Promise<void>;
}

/** The server that steers the user's browser: its connection, its extension and its log. */
export function BrowserControlRow({ onConnect, ...listed }: BrowserControlRowProps) {
  const { t } = useTranslation();
  const { sign } = listed.server;
  const control = useBrowserControl(sign);
  const { status, logs, download } = control;
  const [showsLog, setShowsLog] = useState(false);
  const [isSettingUp, setIsSettingUp] = useState(false);
  const { state } = useLocation();

  // Another page may lead here for the tutorial alone.
  useEffect(() => {
    // Opens and does not close: a state without the flag leaves the dialog as it is. Since the
    // effect hangs on the state object, closing the dialog does not bring it back until another
    // state arrives.
    if (state?.openBrowserTutorial) setIsSettingUp(true);
  }, [state]);

  async function reconnect(url: string) {
    // Awaited first, so that the log and the listeners follow once the attempt is over. If it
    // rejects, neither of the next two steps runs.
    await onConnect(url);
    // Not awaited: the event below goes out without waiting for the log.
    void control.refreshLogs();
    window.dispatchEvent(new Event(BROWSER_MCP_SYNC_EVENT));
  }

  // The download error and the log are tested before their fragment is passed on, because even an
  // empty fragment counts as children, and ServerRow would open a blank area for it.
  return (
    <>
      <ListedServer
        {...listed}
        title={t('tray.mcpServer.browser')}
        detail={status && describeStatus(t, status)}
        actions={
          <>
            {sign !== 'connected' && (
              <Button
                disabled={!status || sign === 'connecting'}
                onClick={() => status && reconnect(status.url)}
              >
                {t(sign === 'connecting' ? 'browserControl.reconnecting' : 'browserControl.reconnect')}
              </Button>
            )}
            {/* The server is connected as soon as it runs, with the extension still to come. */}
            <Button tone="quiet" onClick={() => setIsSettingUp(true)}>
              {t('browserControl.tutorial')}
            </Button>
            <Button tone="quiet" disabled={download.isRunning} onClick={control.downloadExtension}>
              {t('browserControl.downloadExtension')}
            </Button>
            <Button
              tone="quiet"
              aria-expanded={showsLog}
              onClick={() => {
                setShowsLog(!showsLog);
                // Here showsLog still holds its value from before the click, so the log is fetched
                // on opening and not on closing.
                if (!showsLog) void control.refreshLogs();
              }}
            >
              {t(showsLog ? 'browserControl.hideLog' : 'browserControl.log')}
              {logs.length > 0 && <Badge>{logs.length}</Badge>}
            </Button>
          </>
        }
      >
        {(download.error || showsLog) && (
          <>
            {download.error && <Notice tone="danger">{download.error}</Notice>}
            {showsLog && <Log lines={logs} onRefresh={control.refreshLogs} />}
          </>
        )}
      </ListedServer>
      {isSettingUp && (
        <BrowserControlSetupDialog
          download={download}
          onDownload={control.downloadExtension}
          onClose={() => setIsSettingUp(false)}
        />
      )}
    </>
  );
}

/** "运行中:12307 ↻2" */
function describeStatus(
  t: ReturnType<typeof useTranslation>['t'],
  { isRunning, port, restartCount }: { isRunning: boolean; port: number; restartCount: number },
): string {
  const state = t(isRunning ? 'browserControl.running' : 'browserControl.stopped');
  // With no restarts the mark is left out, and the text ends with the port, as in ":12307".
  return `${state}:${port}${restartCount > 0 ? ` ↻${restartCount}` : ''}`;
}

/**
 * Draws the end of the list: of 120 lines, the 71st to the 120th. A line with "[err]" is marked
 * for styling, while for the others undefined leaves the attribute out. As the box is plain, it
 * does not jump to its end when it appears.
 */
function Log({ lines, onRefresh }: { lines: string[]; onRefresh: () => void }) {
  const { t } = useTranslation();
  return (
    <>
      <header className="server__log-head">
        Browser MCP
        <Button tone="quiet" onClick={onRefresh}>
          {t('browserControl.refresh')}
        </Button>
      </header>
      <Lines isPlain>
        {lines.length === 0 && t('browserControl.noLog')}
        {lines.slice(-SHOWN_LINES).map((line, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: lines may repeat, and have no state
          <span key={index} data-error={line.includes('[err]') || undefined}>
            {`${line}\n`}
          </span>
        ))}
      </Lines>
    </>
  );
}
