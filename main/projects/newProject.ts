/*
 * Turns a request for a new project into the two things that describe it from the start: its
 * record and the text of topic.md. The code only computes values and leaves storing them to the
 * caller. The record is built first, with defaults for what the request leaves open, and the same
 * request and time then go into the topic text. Header values are written so that
 * readFrontmatterValue gets them back unchanged, which is why some are quoted.
 */
import { VUDEZI_BRIEF_FILE_NAME, VUDEZI_REPORT_FILE_NAME } from '../../common/breakdown';
import type { CreateProjectRequest } from '../../common/createProject';
import { defaultEpisodeCount, defaultSeriesMode } from '../../common/createProject';
import { presentFields } from '../../common/json';
import { readFrontmatterValue, writeFrontmatterList } from '../../common/pipeline';
import { DEFAULT_EDITING_BACKEND, type ProjectRecord } from '../../common/project';
import { buildEpisodeSummaries, buildShortDramaProfile, type ShortDramaProfile } from '../../common/series';
import { DEFAULT_GENRE_PLAYBOOK_ID, resolveGenreLabel } from '../../common/series/playbooks';
import { translateMain } from '../requests';

/** Where a copied reference video lies in its project. */
export const REFERENCE_VIDEO_PATH = 'assets/videos/reference.mp4';

/** A name for people and logs; neither unique nor the folder's name. */
export function slugifyProjectName(text: string, now = Date.now()): string {
  // Each run of other characters becomes one hyphen, so one at either end is the most that is left
  // to cut. "Mein Café 2!" gives "mein-caf-2-" and then "mein-caf-2".
  const slug = text
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');
  // A title without Latin letters or digits, such as a Chinese one, leaves nothing, and the time
  // stands in for it.
  return slug || `project-${now}`;
}

/** The record and topic.md of a new project. Throws the code of a wrong episode count or a missing genre name. */
export function buildNewProjectRecord({
  id,
  slug,
  now,
  request,
}: {
  id: string;
  slug: string;
  now: string;
  request: CreateProjectRequest;
}): { project: ProjectRecord; topicMd: string } {
  // An empty type counts as none here, and buildTopicMarkdown must choose the same default, or
  // record and header would differ.
  const projectType = request.projectType || 'general';
  const isShortDrama = projectType === 'short-drama';
  const seriesMode = request.seriesMode ?? defaultSeriesMode(projectType);
  // Only an absent count moves on to the next source. A 0 is kept, so that it reaches
  // buildEpisodeSummaries as it was asked for and is not replaced by the default.
  const episodeCount =
    request.episodeCount ?? request.shortDramaEpisodeCount ?? defaultEpisodeCount(projectType);
  const titles = isShortDrama ? 'short-drama' : 'generic';
  // Without the multi mode there are no episodes at all: the active episode stays undefined and a
  // short drama's profile is given a count of 0.
  const episodes =
    seriesMode === 'multi'
      ? buildEpisodeSummaries(episodeCount, titles, request.episodeTitles, now, (number) =>
          translateMain('series.untitledEpisode', { number }),
        )
      : undefined;

  const project = presentFields<ProjectRecord>({
    id,
    slug,
    topic: request.topic,
    description: request.description,
    projectType,
    publishPlatform: request.publishPlatform,
    aspectRatio: request.aspectRatio || (isShortDrama ? '9:16' : undefined),
    ...advertisementBriefOf(request),
    pipelineKind: request.pipelineKind || 'video',
    createdAt: now,
    updatedAt: now,
    currentStep: '',
    status: 'idle',
    pipeline: [],
    editingBackend: request.editingBackend ?? { default: DEFAULT_EDITING_BACKEND },
    seriesMode,
    episodes,
    activeEpisodeId: episodes?.[0]?.id,
    shortDramaProfile: isShortDrama ? profileOf(request, episodes?.length ?? 0) : undefined,
  });
  return { project, topicMd: buildTopicMarkdown(request, now) };
}

/** In the order in which project.json and topic.md hold them. */
function advertisementBriefOf(request: CreateProjectRequest) {
  return {
    tvcGoal: request.tvcGoal,
    tvcDuration: request.tvcDuration,
    tvcAspectRatio: request.tvcAspectRatio,
    tvcTone: request.tvcTone,
    tvcCustomTone: request.tvcCustomTone,
    tvcSlogan: request.tvcSlogan,
    tvcAudience: request.tvcAudience,
    tvcCompliance: request.tvcCompliance,
  };
}

function profileOf(request: CreateProjectRequest, episodeCount: number): ShortDramaProfile {
  const genrePlaybookId = request.shortDramaGenrePlaybookId || DEFAULT_GENRE_PLAYBOOK_ID;
  // An empty or zero duration becomes 90 seconds, while the logline gives way to description and
  // topic only when it is absent, not when it is empty. A playbook without a label goes by its id.
  return buildShortDramaProfile({
    episodeCount,
    episodeDurationSec: request.shortDramaEpisodeDurationSec || 90,
    platform: request.shortDramaPlatform || 'douyin',
    genre: resolveGenreLabel(genrePlaybookId, request.shortDramaCustomGenre) ?? genrePlaybookId,
    genrePlaybookId,
    logline: request.shortDramaLogline ?? request.description ?? request.topic,
    audience: request.tvcAudience,
  });
}

/** topic.md: the brief as header values, then the user's own text or the title. */
export function buildTopicMarkdown(request: CreateProjectRequest, now: string): string {
  const projectType = request.projectType || 'general';
  // Made into text below, because the filter on length would drop a bare boolean. Undefined stays
  // undefined and leaves no line.
  const confirmBrief = request.confirmBriefBeforeGenerate;
  const header = {
    stage: 'topic',
    status: 'ready',
    source: 'generated',
    updatedAt: now,
    generatedAt: now,
    projectType,
    publishPlatform: request.publishPlatform,
    aspectRatio: projectType === 'tvc' ? undefined : request.aspectRatio,
    ...advertisementBriefOf(request),
    ...(projectType === 'viral-replicate' && {
      referenceVideo: REFERENCE_VIDEO_PATH,
      vudeziBrief: VUDEZI_BRIEF_FILE_NAME,
      vudeziReport: VUDEZI_REPORT_FILE_NAME,
      confirmBriefBeforeGenerate: confirmBrief === undefined ? undefined : String(confirmBrief),
    }),
  };
  const lines = Object.entries(header).flatMap(([key, value]) => {
    // Undefined, an empty text and an empty list all end here, so the header has no keys without a
    // value.
    if (!value?.length) return [];
    return `${key}: ${Array.isArray(value) ? writeFrontmatterList(value) : headerText(value)}`;
  });
  return `---\n${lines.join('\n')}\n---\n\n${topicBody(request)}\n`;
}

/** Bare where it reads back as it is, else a JSON string: a colon or a line break in a brief must not break the header. */
function headerText(value: string): string {
  const readBack = readFrontmatterValue(value);
  const changes = typeof readBack === 'string' && readBack !== value;
  // JSON keeps a line break as an escape, so the value stays on its one line. "Tea: hot" is
  // written with quotes, "Tea" without.
  return changes || /[:#\r\n]|^\s|\s$/.test(value) ? JSON.stringify(value) : value;
}

function topicBody({ topic, description, topicMarkdownBody }: CreateProjectRequest): string {
  // The user's own text replaces title and description altogether; one of blanks only counts as
  // none.
  if (topicMarkdownBody?.trim()) return topicMarkdownBody.trim();
  // A heading ends with its line, so a topic of several lines is joined: "Tea", a break and "time"
  // become "# Tea time".
  const title = `# ${topic.trim().replace(/\s*[\r\n]+\s*/g, ' ')}`;
  return description?.trim() ? `${title}\n${description.trim()}` : title;
}
