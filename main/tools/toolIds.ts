/*
 * Holds the ids of the agent tools in one table, from which the tool definitions and the sets of
 * each agent take them. The ids of the file tools come from the platform, so both sides agree on
 * them; the others are spelled out here. `as const` keeps each value as a literal type, and on
 * that rests the checking of the tool sets by the compiler. A new entry also needs a Chinese
 * display name under `chat.toolNames`, or a test fails.
 */
import { WORKSPACE_TOOL_IDS } from '../../platform/agents';

/** The id of every tool that agents can call; the model, the transcript and stored approvals know it by this. */
export const TOOL_IDS = {
  readFile: WORKSPACE_TOOL_IDS.readFile,
  writeFile: WORKSPACE_TOOL_IDS.writeFile,
  editFile: WORKSPACE_TOOL_IDS.editFile,
  listFiles: WORKSPACE_TOOL_IDS.listFiles,
  fileStat: WORKSPACE_TOOL_IDS.fileStat,
  grep: WORKSPACE_TOOL_IDS.grep,
  mkdir: WORKSPACE_TOOL_IDS.mkdir,

  exec: 'exec',
  webFetch: 'web_fetch',
  webSearch: 'web_search',

  writeCanvasJson: 'write_canvas_json',
  patchCanvasJson: 'patch_canvas_json',
  validateCanvasIntegrity: 'validate_canvas_integrity',
  repairJsonFile: 'repair_json_file',
  readJsonErrorContext: 'read_json_error_context',

  commitPlanArtifact: 'commit_plan_artifact',
  readVisualSpec: 'read_visual_spec',
  patchVisualSpec: 'patch_visual_spec',
  patchVudeziBrief: 'patch_vudezi_brief',
  confirmCreativeChoices: 'confirm_creative_choices',
  confirmShortDramaAdaptation: 'confirm_short_drama_adaptation',

  generateImage: 'generate_image',
  modifyImage: 'modify_image',
  generateVideo: 'generate_video',
  generateAudio: 'generate_audio',
  generateSfx: 'generate_sfx',
  searchSfx: 'search_sfx',
  applyCatalogSfx: 'apply_catalog_sfx',
  generatePpt: 'generate_ppt',

  speechToText: 'speech_to_text',
  getAudioDuration: 'get_audio_duration',
  pdfToImages: 'pdf_to_images',
  ffmpeg: 'ffmpeg',
  materializeProjectFonts: 'materialize_project_fonts',
  analyzeAudioBeats: 'analyze_audio_beats',
  snapTimesToBeats: 'snap_times_to_beats',

  zeravuraruStudio: 'zeravuraru_studio',
  zeravuraruRender: 'zeravuraru_render',
  zeravuraruEdit: 'zeravuraru_edit',
  zeravuraruLint: 'zeravuraru_lint',
  zeravurarusCli: 'zeravurarus_cli',
  patchZeravuraruTimeline: 'patch_zeravuraru_timeline',
  applyEffectPack: 'apply_effect_pack',
  editingBackendExecute: 'editing_backend_execute',

  pexelsSelectPhotos: 'pexels_select_photos',
  pexelsSelectVideos: 'pexels_select_videos',
  socialDownload: 'social_download',
  xhsDownload: 'xhs_download',

  dispatchWorkflow: 'dispatch_workflow',
  cancelWorkflow: 'cancel_workflow',
  queryWorkflows: 'query_workflows',
} as const;

/**
 * A union of the values, not of the keys: 'web_fetch' belongs to it, 'webFetch' does not. Were the
 * values widened to `string`, a misspelt id in a tool set would compile.
 */
export type ToolId = (typeof TOOL_IDS)[keyof typeof TOOL_IDS];
