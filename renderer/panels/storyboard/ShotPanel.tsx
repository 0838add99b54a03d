/*
 * Edits a single shot of a storyboard. The panel keeps no copy of the shot: the fields show what
 * the node stores, and a change goes back as a patch through changeShots. Duration is the
 * exception in that it passes through useTypedField, which stands between the typed text and the
 * stored number. The node's custom columns follow the fixed fields, and the back button clears the
 * selected shot in the canvas store.
 */
import { ArrowLeft } from 'lucide-react';
import { type StoryboardShot, shotFieldText } from '../../../common/storyboard';
import { NodeIdCopyButton } from '../../editors';
import { useTranslation } from '../../language';
import { useCanvasStore } from '../../stores';
import { Badge, Field, IconButton, Input, Select, TextArea, useTypedField } from '../../widgets';
import { PanelFrame } from '../frame/PanelFrame';
import type { NodePanelProps } from '../panelTypes';
import { changeShots } from './storyboardEdits';
import './storyboardPanel.css';

/** What is stored, and the text that tells it. */
const SHOT_SIZES = [
  { value: '远景', key: 'extremeLong' },
  { value: '全景', key: 'long' },
  { value: '中景', key: 'medium' },
  { value: '近景', key: 'mediumClose' },
  { value: '特写', key: 'close' },
];

/**
 * The field names are keys of the shot, used both to read a value and to build its patch. Without
 * `as const` they would be plain strings, and `shot[field]` would not type-check.
 */
const TEXTS = [
  { field: 'scene', title: 'colScene', placeholder: 'scenePlaceholder', rows: 3 },
  { field: 'cameraMovement', title: 'colCameraMovement', placeholder: 'cameraPlaceholder', rows: 2 },
  { field: 'description', title: 'colDescription', placeholder: 'descPlaceholder', rows: 3 },
  { field: 'dialogue', title: 'colDialogue', placeholder: 'dialoguePlaceholder', rows: 3 },
] as const;

/** All that is known of one shot. */
export function ShotPanel({ nodeId, data, shot }: NodePanelProps<'storyboard'> & { shot: StoryboardShot }) {
  const { t } = useTranslation();
  const text = (key: string) => t(`canvas.storyboard.${key}`);
  // Merges the patch into the shot with this id, working on the list that changeShots hands in and
  // not on the one last rendered. The other shots pass through untouched, and if the id is gone
  // nothing is altered. The merge is shallow, so a patch of customFields has to bring the
  // remaining entries along, as the inputs at the end do.
  const update = (patch: Partial<StoryboardShot>) =>
    changeShots(nodeId, (shots) =>
      shots.map((other) => (other.id === shot.id ? { ...other, ...patch } : other)),
    );

  // Only the label follows the language. The stored value is the same in each, so a shot keeps its
  // size when the language changes.
  const sizes = SHOT_SIZES.map(({ value, key }) => ({ value, label: text(`shotTypes.${key}`) }));
  // Agents use words of their own, which stay until the user picks another.
  const isOwnSize = shot.shotType && sizes.every(({ value }) => value !== shot.shotType);
  // A duration of 0 counts as not set and shows as an empty field with the placeholder.
  const duration = useTypedField({
    shown: shot.duration ? String(shot.duration) : '',
    basis: undefined,
    // Whatever is typed ends as a number of at least 0: "2.5" gives 2.5, while "", "abc" and "-3"
    // give 0.
    onType: (typed) => update({ duration: Math.max(0, Number.parseFloat(typed) || 0) }),
  });

  return (
    <PanelFrame
      label={text('shotProperties')}
      lead={
        <>
          <IconButton label={t('common.back')} onClick={() => useCanvasStore.getState().selectShot(null)}>
            <ArrowLeft size={16} />
          </IconButton>
          <NodeIdCopyButton nodeId={nodeId} />
        </>
      }
      title={text('shotProperties')}
      actions={
        <>
          <Badge>#{shot.shotNumber}</Badge>
          {shot.shotType && <Badge tone="accent">{shot.shotType}</Badge>}
        </>
      }
    >
      {TEXTS.map(({ field, title, placeholder, rows }) => (
        <Field key={field} label={text(title)}>
          <TextArea
            rows={rows}
            value={shot[field]}
            placeholder={text(placeholder)}
            onChange={({ target }) => update({ [field]: target.value })}
          />
        </Field>
      ))}
      <div className="shot-panel__pair">
        <div className="tl-field">
          <span className="tl-field__label">{text('colShotType')}</span>
          <Select
            label={text('colShotType')}
            value={shot.shotType}
            options={[
              { value: '', label: '—' },
              ...sizes,
              ...(isOwnSize ? [{ value: shot.shotType, label: shot.shotType }] : []),
            ]}
            onChange={(shotType) => update({ shotType })}
          />
        </div>
        <Field label={text('colDuration')}>
          <span className="shot-panel__seconds">
            <Input type="number" min={0.5} max={60} step={0.5} placeholder="5" {...duration} />s
          </span>
        </Field>
      </div>
      {data.customColumns.length > 0 && <hr className="shot-panel__line" />}
      {data.customColumns.map(({ key, label }) => (
        <Field key={key} label={label}>
          <Input
            value={shotFieldText(shot.customFields[key])}
            placeholder={label}
            onChange={({ target }) => update({ customFields: { ...shot.customFields, [key]: target.value } })}
          />
        </Field>
      ))}
    </PanelFrame>
  );
}
