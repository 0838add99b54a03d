/*
 * Shows one skill or tool in a dialog, with its id under the name, its description and the tools
 * it runs with. It keeps no state and loads nothing: the caller hands in the item and takes the
 * dialog away on onClose. Market skills, installed skills and tools all fit the same small item
 * type.
 */
import type { CSSProperties } from 'react';
import type { ToolCapability } from '../../../common/skills';
import { useTranslation } from '../../language';
import { SkillSign } from '../../skills';
import { Dialog } from '../../widgets';

/** A skill or tool as it is looked at: its name and purpose in the words of the cards. */
export type SkillDetailItem = Pick<ToolCapability, 'id' | 'name' | 'description' | 'icon' | 'color'> &
  Partial<Pick<ToolCapability, 'runtimeIds'>>;

export function SkillDetailModal({ item, onClose }: { item: SkillDetailItem; onClose: () => void }) {
  const { t } = useTranslation();
  // Skills may come without runtimeIds. The empty default then leaves out the whole part about
  // tools, heading included. An empty color falls back to the faint text color, just as a missing
  // one does.
  const { id, name, description, icon, color, runtimeIds = [] } = item;
  return (
    <Dialog
      width={520}
      onClose={onClose}
      title={
        <span
          className="skill-detail__title"
          style={{ '--skill-tone': color || 'var(--tl-text-faint)' } as CSSProperties}
        >
          <SkillSign icon={icon} />
          <span>
            {name}
            <small>{id}</small>
          </span>
        </span>
      }
    >
      <div className="skill-detail">
        <h3>{t('marketplace.description')}</h3>
        <p>{description}</p>
        {runtimeIds.length > 0 && (
          <>
            <h3>{t('marketplace.runtimeTools')}</h3>
            <p className="skill-detail__tools">
              {runtimeIds.map((tool) => (
                <code key={tool}>{tool}</code>
              ))}
            </p>
          </>
        )}
      </div>
    </Dialog>
  );
}
