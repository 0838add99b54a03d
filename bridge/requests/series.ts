import type { ProjectRecord } from '../../common/project';
import type {
  CharacterRole,
  ContinuityIssue,
  EpisodeSummary,
  ReferenceAudioImport,
  SeriesCharacter,
  SeriesLocation,
} from '../../common/series';
import type { EpisodePlanProgress } from '../../common/storyboard';
import type { IpcFlat, IpcResult } from '../envelope';

/** The changed record of the project, and the episode as it stands there. */
type ChangedEpisode = IpcResult<{ project: ProjectRecord; episode: EpisodeSummary }>;

/** An anchor is a reference picture that a task of the media queue makes. */
interface AnchorPicture {
  projectId: string;
  prompt: string;
  /** Empty means the image model of the settings. */
  model?: string;
  size?: string;
  quality?: string;
  /** Names the task in the queue. */
  label?: string;
}

export interface SeriesRequests {
  /** The narrator first, then by name. */
  'series:listCharacters': {
    ask: { projectId: string };
    answer: IpcResult<{ characters: SeriesCharacter[] }>;
  };
  'series:listLocations': {
    ask: { projectId: string };
    answer: IpcResult<{ locations: SeriesLocation[] }>;
  };
  /**
   * Without a record a new character is added; when its id is taken it gets another, which the answer tells.
   * Of a record, a key without a value empties its field and an absent key leaves it, as an absent name or role does.
   * The voice stays as it is: it has requests of its own; so does the anchor picture, unless the record brings a
   * finished one.
   */
  'series:saveCharacter': {
    ask: {
      projectId: string;
      id: string;
      name?: string;
      role?: CharacterRole;
      record?: Partial<SeriesCharacter>;
    };
    answer: IpcResult<SeriesCharacter>;
  };
  /** Adds a location in the same way. A record is written as it is, anchor pictures included, and given back. */
  'series:saveLocation': {
    ask: { projectId: string; id: string; name: string; record?: SeriesLocation };
    answer: IpcResult<SeriesLocation>;
  };
  /** Refused with "anchorUnderWay" while the picture is being made, here and for locations. */
  'series:generateCharacterAnchor': {
    ask: AnchorPicture & {
      characterId: string;
      /** The present picture goes along, before the others. */
      keepsFace?: boolean;
      referenceImageDataUrls?: string[];
    };
    answer: IpcFlat<{ taskId: string }>;
  };
  'series:generateLocationAnchor': {
    ask: AnchorPicture & { locationId: string; timeVariantId: string };
    answer: IpcFlat<{ taskId: string }>;
  };
  'series:importCharacterReferenceAudio': {
    ask: { projectId: string; characterId: string } & ReferenceAudioImport;
    answer: IpcResult<SeriesCharacter>;
  };
  'series:clearCharacterReferenceAudio': {
    ask: { projectId: string; characterId: string };
    answer: IpcResult<SeriesCharacter>;
  };
  /** By episode id. */
  'series:getEpisodeProgress': {
    ask: { projectId: string };
    answer: IpcResult<{ episodes: Record<string, EpisodePlanProgress> }>;
  };
  /** The new episode becomes the active one. */
  'series:addEpisode': {
    ask: { projectId: string; title: string; logline?: string };
    answer: ChangedEpisode;
  };
  'series:renameEpisode': {
    ask: { projectId: string; episodeId: string; title: string };
    answer: ChangedEpisode;
  };
  /** Short dramas only. `path` is the file that keeps the findings. */
  'series:runContinuityReview': {
    ask: { projectId: string };
    answer: IpcResult<{ path: string; issues: ContinuityIssue[]; reviewFocus: string[] }>;
  };
}
