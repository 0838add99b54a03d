/*
 * Draws one library sound as a row with a play button, its name, tags, a line of detail and an
 * action button. It keeps no state of its own: playing, failure and import status come in as
 * props, and each click hands the whole entry back to the owner. `variant` chooses how much is
 * shown, and `status` chooses the wording of the action button.
 */
import { Pause, Pencil, Play, Trash2 } from 'lucide-react';
import type { SfxCatalogEntry } from '../../../common/sounds';
import { useTranslation } from '../../language';
import { Badge, Button, IconButton, joinClassNames } from '../../widgets';
import { tagColour } from './tagColour';
import './SfxRow.css';

/** How far the sound has come on its way to where it is wanted. */
export type SfxRowStatus = 'idle' | 'importing' | 'done' | 'error';

interface SfxRowProps {
  entry: SfxCatalogEntry;
  /**
   * A list that does not track imports can leave this out, and the row then counts as `idle`.
   */
  status?: SfxRowStatus;
  isPlaying: boolean;
  /** It could not be heard the last time. */
  hasFailed: boolean;
  onPlayToggle(entry: SfxCatalogEntry): void;
  /** What the button at the end does. */
  onImport(entry: SfxCatalogEntry): void;
  /** For the user's own sounds. */
  onEdit?(entry: SfxCatalogEntry): void;
  /**
   * The button needs both this callback and `isUserOwned`, so passing it for a mixed list shows it
   * on the user's own sounds only.
   */
  onDelete?(entry: SfxCatalogEntry): void;
  /**
   * A translation key, not finished text: the row passes it through `t` itself.
   */
  actionLabelKey?: string;
  actionDoneKey?: string;
  variant?: 'default' | 'compact';
}

/** A sound of the library: it can be heard and taken. */
export function SfxRow({
  entry,
  status = 'idle',
  isPlaying,
  hasFailed,
  onPlayToggle,
  onImport,
  onEdit,
  onDelete,
  actionLabelKey = 'assets.sfx.addToLibrary',
  actionDoneKey = 'assets.sfx.imported',
  variant = 'default',
}: SfxRowProps) {
  const { t } = useTranslation();
  const isCompact = variant === 'compact';
  const { name, isUserOwned, categoryName, durationSeconds } = entry;
  // Blank aliases are dropped first, so they neither count as a reason to hide the facts below nor
  // leave gaps in the joined title.
  const aliases = entry.aliases.filter((alias) => alias.trim());
  const facts = [categoryName, t('assets.sfx.duration', { seconds: durationSeconds.toFixed(1) })];
  // A compact row with aliases shows them instead of category and length; without aliases it falls
  // back to the facts. With the alias "boom", compact shows "boom", while the default shows
  // category, length and "boom". An empty category name is filtered out before joining, so no
  // stray dot appears.
  const detail = isCompact && aliases.length > 0 ? aliases : [...facts, ...aliases];
  const tags = <SfxTags tags={entry.tags.filter((tag) => tag.trim())} shown={isCompact ? 2 : 4} />;
  // Maps each status to the key of the button's label. Only `importing` disables the button, so a
  // sound that is done or has failed can be sent again.
  const actions = {
    idle: actionLabelKey,
    importing: 'assets.sfx.importing',
    done: actionDoneKey,
    error: 'assets.sfx.retry',
  };
  return (
    <div className={joinClassNames('sfx-row', isPlaying && 'sfx-row--playing')}>
      <IconButton label={t(isPlaying ? 'player.pause' : 'player.play')} onClick={() => onPlayToggle(entry)}>
        {isPlaying ? <Pause size={16} /> : <Play size={16} />}
      </IconButton>
      <div className="sfx-row__main">
        <div className="sfx-row__name">
          <span className="tl-one-line" title={name}>
            {name}
          </span>
          {isUserOwned && <Badge>{t('assets.sfx.userBadge')}</Badge>}
          {hasFailed && <Badge tone="danger">{t('assets.sfx.previewFailed')}</Badge>}
          {isCompact && tags}
        </div>
        {!isCompact && tags}
        <div className="sfx-row__detail tl-one-line" title={aliases.join(', ') || undefined}>
          {detail.filter(Boolean).join(' · ')}
        </div>
      </div>
      {isUserOwned && onEdit && (
        <IconButton label={t('assets.sfx.editUserEntry')} onClick={() => onEdit(entry)}>
          <Pencil size={16} />
        </IconButton>
      )}
      {isUserOwned && onDelete && (
        <IconButton label={t('assets.sfx.deleteUserEntry')} onClick={() => onDelete(entry)}>
          <Trash2 size={16} />
        </IconButton>
      )}
      <Button disabled={status === 'importing'} onClick={() => onImport(entry)}>
        {t(actions[status])}
      </Button>
    </div>
  );
}

/**
 * Expects tags already freed of blanks, as `SfxRow` does. Those beyond `shown` are only counted:
 * six tags with `shown` at 4 give four items and a last one for the remaining 2.
 */
function SfxTags({ tags, shown }: { tags: readonly string[]; shown: number }) {
  const { t } = useTranslation();
  // Without this an untagged sound would leave an empty list with a label in the row.
  if (tags.length === 0) return null;
  return (
    <ul className="sfx-row__tags" aria-label={t('assets.sfx.form.tags')}>
      {tags.slice(0, shown).map((tag) => (
        <li key={tag} data-colour={tagColour(tag)}>
          {tag}
        </li>
      ))}
      {tags.length > shown && <li>{t('assets.sfx.tagsMore', { count: tags.length - shown })}</li>}
    </ul>
  );
}
