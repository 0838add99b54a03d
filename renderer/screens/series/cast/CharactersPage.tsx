/*
 * Lists the cast of the active project as a wall of cards and opens an editor over it for one of
 * them. Cast reads the characters from the store and holds what cards and editor share: the
 * picture orders, the failure texts and the one sound preview. Both therefore show the same
 * sending state and the same refusal for a character. Adding a member sets it as wanted, which
 * makes the wall scroll to its card.
 */
import { Users } from 'lucide-react';
import { useState } from 'react';
import { isSeriesWorkspace, type SeriesCharacter } from '../../../../common/series';
import { useTranslation } from '../../../language';
import { useSoundPreview } from '../../../panels';
import { explainRefusal, useCast, useProjectStore, useSeriesStore } from '../../../stores';
import { EmptyState, Notice, Spinner } from '../../../widgets';
import { SeriesPage } from '../SeriesPage';
import { AddToCast } from './AddToCast';
import { CardWall } from './CardWall';
import { CharacterCard } from './CharacterCard';
import { CharacterEditModal } from './CharacterEditModal';
import { useAnchorFailures } from './useAnchorFailures';
import { useAnchorOrders } from './useAnchorOrders';
import { useWantedMember } from './useWantedMember';

/** Of a card, under its picture. */
const BODY_HEIGHT = 110;

/** The cast of the open series. */
export function CharactersPage() {
  const project = useProjectStore((state) => state.activeProject);
  // The key gives each project a Cast of its own: on a switch, the opened editor and the other
  // local state are dropped and do not carry over to the next series.
  return project && isSeriesWorkspace(project) ? <Cast key={project.id} projectId={project.id} /> : null;
}

function Cast({ projectId }: { projectId: string }) {
  const { t } = useTranslation();
  const text = (key: string) => t(`shortDrama.characters.${key}`);
  const { characters, loadingCharacters, charactersError } = useCast(projectId);
  const { addCharacter, generateCharacterAnchor } = useSeriesStore.getState();
  const [wanted, setWanted] = useWantedMember();
  const orders = useAnchorOrders();
  const failures = useAnchorFailures(projectId);
  const preview = useSoundPreview();
  // Keeps the whole character as it was when pressed, not just its id, because this copy stands in
  // when the list lacks it. Otherwise the entry from the list wins, so the editor sees new states
  // and pictures.
  const [opened, setOpened] = useState<SeriesCharacter>();
  // While an agent writes its file, a character may be missing from the list: what is typed about it stays.
  const edited = characters.find(({ id }) => id === opened?.id) ?? opened;

  // A refusal of this page's own order comes first. The recorded failure counts only while the
  // status is 'failed', so an old text disappears once a new picture is begun or ready.
  const refusalOf = ({ id, anchorStatus }: SeriesCharacter) =>
    orders.refusalOf(id) ?? (anchorStatus === 'failed' ? failures[id] : undefined);

  // Spinner and empty state appear only with an empty list, so a reload does not hide cards that
  // are already there. An error stands above the cards and keeps the empty state away, since an
  // empty list then proves nothing.
  return (
    <SeriesPage
      title={text('title')}
      actions={
        <AddToCast
          placeholder={text('profileNamePlaceholder')}
          label={text('add')}
          onAdd={async (name) => setWanted(await addCharacter(projectId, name))}
        />
      }
    >
      {charactersError && <Notice tone="danger">{explainRefusal(charactersError)}</Notice>}
      {characters.length === 0 && loadingCharacters && <Spinner label={t('documents.loading')} />}
      {characters.length === 0 && !loadingCharacters && !charactersError && (
        <EmptyState icon={<Users size={28} strokeWidth={1.4} />} title={text('empty')} />
      )}
      <CardWall items={characters} keyOf={({ id }) => id} wanted={wanted} bodyHeight={BODY_HEIGHT}>
        {(character, width) => (
          <CharacterCard
            character={character}
            width={width}
            isSending={orders.isSending(character.id)}
            refusal={refusalOf(character)}
            preview={preview}
            onGenerate={() =>
              void orders.order(character.id, () => generateCharacterAnchor(projectId, character.id))
            }
            onEdit={() => {
              // The editor covers the card with its stop button, so a voice that is playing is
              // silenced first.
              preview.stop();
              setOpened(character);
            }}
          />
        )}
      </CardWall>
      {edited && (
        <CharacterEditModal
          key={edited.id}
          projectId={projectId}
          character={edited}
          orders={orders}
          refusal={refusalOf(edited)}
          onClose={() => setOpened(undefined)}
        />
      )}
    </SeriesPage>
  );
}
