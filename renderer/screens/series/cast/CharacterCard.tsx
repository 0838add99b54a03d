/*
 * Draws one character as a card by filling the slots of AnchorCard with a name, a picture state, a
 * voice state, buttons and two lines of text. The profile values come from
 * resolveCharacterProfile, while the picture, the recording and their states are read straight
 * from the character. The card holds no state of its own: whether its voice is playing is read
 * from the shared preview, and orders and edits are handed up through callbacks.
 */
import { Pencil, Play, Square } from 'lucide-react';
import { resolveCharacterProfile, type SeriesCharacter } from '../../../../common/series';
import { useTranslation } from '../../../language';
import type { useSoundPreview } from '../../../panels';
import {
  Badge,
  HeldMedia,
  heldAddressOf,
  IconButton,
  onSinglePress,
  useMediaPageUrl,
} from '../../../widgets';
import { AnchorCard } from './AnchorCard';

interface CharacterCardProps {
  character: SeriesCharacter;
  /** How wide its picture is drawn. */
  width: number;
  /** The order for its picture is on its way. */
  isSending: boolean;
  refusal?: string;
  /** Of all cards: one voice is heard at a time. */
  preview: ReturnType<typeof useSoundPreview>;
  onGenerate: () => void;
  onEdit: () => void;
}

/** Who it is, how it looks and whether it has a voice. */
export function CharacterCard(props: CharacterCardProps) {
  const { character, width, isSending, refusal, preview, onGenerate, onEdit } = props;
  const { t } = useTranslation();
  const text = (key: string) => t(`shortDrama.characters.${key}`);
  const { id, isSystem, anchorImageUrl, anchorStatus, referenceAudioUrl, voiceStatus } = character;
  const { name, age, gender, role, identity } = resolveCharacterProfile(character);
  // Pairs without a value drop out here, so the dots in the markup stand only between facts that
  // exist. A character with no age but with gender 'male' and a role gives two entries, and the
  // first of them, now the gender, gets no dot before it.
  const facts = [
    ['profileAge', age],
    ['profileGender', gender && text(gender === 'male' ? 'profileGenderMale' : 'profileGenderFemale')],
    ['profileRole', t(`shortDrama.characters.roles.${role}`, role)],
  ].flatMap(([label = '', value]) => (value ? { label, value } : []));
  // The same id goes into preview.toggle below. The two must match, or the button would not turn
  // into its stop form while this voice plays.
  const isPlaying = preview.playingId === id;
  // Agents write the cards too: the address may be anybody's.
  const voice = useMediaPageUrl(voiceStatus === 'ready' ? referenceAudioUrl : undefined);
  // An order on its way counts as 'generating' before the stored status says so. The voice takes
  // one of three forms: nothing without an address, HeldMedia where heldAddressOf finds a held
  // address, and the play button otherwise.
  return (
    <AnchorCard
      name={name}
      badge={isSystem && <Badge>{text('systemCharacter')}</Badge>}
      url={anchorImageUrl}
      status={isSending ? 'generating' : anchorStatus}
      width={width}
      refusal={refusal}
      generateLabel={text('generateAnchor')}
      onGenerate={onGenerate}
      aside={
        <>
          {' · '}
          <span data-tone={voiceStatus === 'ready' ? undefined : 'warning'}>
            {text(`voiceStatus.${voiceStatus}`)}
          </span>
        </>
      }
      actions={
        <>
          {voice && heldAddressOf(voice) && <HeldMedia address={voice} />}
          {voice && !heldAddressOf(voice) && (
            <IconButton
              className="series-card__press"
              label={text(isPlaying ? 'voiceAuditionStop' : 'voiceAudition')}
              onClick={() => preview.toggle(id, voice)}
            >
              {isPlaying ? <Square size={14} /> : <Play size={16} />}
            </IconButton>
          )}
          <IconButton
            className="series-card__edit"
            label={text('editProfile')}
            onClick={onSinglePress(onEdit)}
          >
            <Pencil size={16} />
          </IconButton>
        </>
      }
    >
      {/* The values speak for themselves, to those who see them. */}
      <p className="series-card__facts tl-one-line">
        {facts.map(({ label, value }, index) => (
          <span key={label}>
            {index > 0 && ' · '}
            <span className="tl-visually-hidden">{text(label)} </span>
            {value}
          </span>
        ))}
      </p>
      <p className="series-card__identity tl-one-line" title={identity}>
        {identity && <span className="tl-visually-hidden">{text('profileIdentity')} </span>}
        {identity ?? '\u00a0'}
      </p>
    </AnchorCard>
  );
}
