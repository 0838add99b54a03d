/*
 * Edits the project folder and the default resolution in the local settings. The folder can be
 * typed or picked in a dialog, and both ways end in setProjectDir; the resolution is picked from
 * cards. The first card has text alone and changes nothing.
 */
import { useTranslation } from '../../language';
import { pickFolder } from '../../stores';
import { Button, Field, FolderIcon, Input, MonitorIcon, Tooltip } from '../../widgets';
import { Card } from '../Card';
import { ChoiceCards } from './ChoiceCards';
import type { SectionProps } from './SectionProps';
import './OutputSection.css';

/**
 * The value is what the settings store, with a plain x; the card shows it with a multiplication
 * sign, so 1920x1080 reads 1920×1080. The ratio is written by hand and has to match the value:
 * 1080 by 1920 is 9:16.
 */
const RESOLUTION_OPTIONS = [
  { value: '1920x1080', ratio: '16:9' },
  { value: '1080x1920', ratio: '9:16' },
  { value: '1280x720', ratio: '16:9' },
];
/**
 * Appears in the hint and the placeholder; leaving the field empty doesn't write this path to the
 * settings.
 */
const DEFAULT_PROJECTS_DIR = '~/.tessaloom/projects';

export function OutputSection({ localSettings, setLocalSettings }: SectionProps) {
  const { t } = useTranslation();
  // Stores the text as typed; clearing the field stores an empty string rather than removing
  // projectDir.
  const setProjectDir = (projectDir: string) => setLocalSettings((settings) => ({ ...settings, projectDir }));

  async function browse() {
    // A failed or empty pick leaves the folder alone, so a path typed earlier is not lost.
    const folder = await pickFolder().catch(() => undefined);
    if (folder) setProjectDir(folder);
  }

  // The ratio does three jobs: hint, text in the frame and shape of the frame, for which 16:9 is
  // turned into the CSS form 16 / 9. A stored resolution that is not among the options leaves the
  // cards unmarked.
  return (
    <>
      <Card icon={<FolderIcon />} title={t('settings.outputDir')} text={t('settings.outputDirHint')} />
      <Card icon={<FolderIcon />} title={t('settings.projectDir')}>
        <div className="settings-fields output-section__folder">
          <Field
            label={<span className="tl-visually-hidden">{t('settings.projectDir')}</span>}
            hint={
              <>
                {t('settings.projectDirHint')} <code>{DEFAULT_PROJECTS_DIR}</code>
                <br />
                {t('settings.projectDirStay')}
              </>
            }
          >
            <Input
              spellCheck={false}
              value={localSettings.projectDir ?? ''}
              placeholder={t('settings.projectDirPlaceholder', { path: DEFAULT_PROJECTS_DIR })}
              onChange={(event) => setProjectDir(event.target.value)}
            />
          </Field>
          <Tooltip text={t('settings.selectDirectory')}>
            <Button size="large" onClick={browse}>
              <FolderIcon />
              {t('settings.browse')}
            </Button>
          </Tooltip>
        </div>
      </Card>
      <Card icon={<MonitorIcon />} title={t('settings.defaultResolution')}>
        <ChoiceCards
          label={t('settings.defaultResolution')}
          value={localSettings.defaultResolution}
          onChange={(defaultResolution) =>
            setLocalSettings((settings) => ({ ...settings, defaultResolution }))
          }
          choices={RESOLUTION_OPTIONS.map(({ value, ratio }) => ({
            value,
            label: value.replace('x', '×'),
            hint: ratio,
            picture: (
              <span
                className="resolution-frame"
                style={{ aspectRatio: ratio.replace(':', ' / ') }}
                aria-hidden
              >
                {ratio}
              </span>
            ),
          }))}
        />
      </Card>
    </>
  );
}
