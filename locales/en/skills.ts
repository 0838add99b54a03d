// Names and purposes for people. Agents know skills and tools by their ids.
export default {
  skills: {
    builtin: {
      'browser-control-skill': {
        name: 'Browser helper',
        purpose: 'Looks things up, takes screenshots and publishes in the browser where you are signed in.',
      },
      'embedded-captions': {
        name: 'Readable captions',
        purpose: 'Captions for speech and narration that can be read in time and cover no face.',
      },
      'ffmpeg-skill': {
        name: 'Audio and video tools',
        purpose: 'Cuts, joins, converts, mixes, speeds up and compresses.',
      },
      'general-video': {
        name: 'Editing footage',
        purpose: 'Cuts films, pictures and sounds that are there into one film.',
      },
      'motion-graphics': {
        name: 'Motion graphics',
        purpose: 'Explains a thing with moving words, shapes and figures.',
      },
      'prompt-master-skill': {
        name: 'Prompt writing',
        purpose: 'Turns ideas into prompts for pictures, films and sounds, and improves old ones.',
      },
      'react-flow-skill': {
        name: 'Canvas building',
        purpose: 'Turns the plan into nodes and links on the canvas.',
      },
      'short-drama-skill': {
        name: 'Vertical drama',
        purpose: 'From characters and episodes to script and storyboard.',
      },
      'talking-head-recut': {
        name: 'Talking-head cards',
        purpose: 'Adds points, figures and pictures to a talking head, and tightens its pace.',
      },
      'video-editing': {
        name: 'Editing guide',
        purpose: 'Understands what is to be edited and picks the right way.',
      },
      zeravurarus: {
        name: 'Film assembly',
        purpose: 'Puts pictures, sounds and animation together into a film to export.',
      },
    },
    tools: {
      web_search_tool: { name: 'Web search', purpose: 'Searches the web and sums up what it finds.' },
      image_generation_tool: { name: 'Image generation', purpose: 'Makes pictures and adjusts them.' },
      audio_generation_tool: { name: 'Audio generation', purpose: 'Makes voices and other sounds.' },
      image_modification_tool: {
        name: 'Image editing',
        purpose: 'Changes a picture or makes it again from the one there is.',
      },
      video_generation_tool: {
        name: 'Video generation',
        purpose: 'Makes films from a text, also from reference pictures, in the background.',
      },
      workspace_tool: { name: 'Files', purpose: 'Reads, writes, edits and lists the files of the project.' },
      ffmpeg_tool: {
        name: 'Audio and video',
        purpose: 'Converts, cuts, joins and compresses media, adds subtitles and more.',
      },
      pdf_to_images_tool: { name: 'PDF to images', purpose: 'Turns a PDF into one picture a page.' },
      ppt_generation_tool: { name: 'Slides', purpose: 'Makes an editable .pptx deck from an outline.' },
      exec_tool: { name: 'Commands', purpose: 'Runs shell commands safely, with limits of time and output.' },
      web_fetch_tool: { name: 'Web pages', purpose: 'Fetches a page and keeps its text.' },
      pexels_search_tool: { name: 'Pexels search', purpose: 'Finds free pictures and films at Pexels.' },
      social_download_tool: {
        name: 'Social media',
        purpose: 'Downloads posts of Xiaohongshu, Douyin, Kuaishou, Bilibili and Channels into the project.',
      },
      local_asr_tool: {
        name: 'Speech to text',
        purpose:
          'Writes down what is said in a file of the project, also as SRT subtitles, on this computer.',
      },
      zeravurarus_tool: {
        name: 'ZeravUraru editing',
        purpose: 'The ZeravUraru studio, with its rendering and editing tools.',
      },
      workflow_orchestration_tool: {
        name: 'Workflows',
        purpose: 'Starts, follows and cancels work of several steps.',
      },
      vudezi_brief_tool: {
        name: 'Vudezi Brief',
        purpose: 'Updates the fields of vudezi-brief.json in a viral-replicate project.',
      },
      visual_spec_tool: {
        name: 'Visual Spec',
        purpose: 'Reads and updates style and frame in visual-spec.json.',
      },
      canvas_json_tool: { name: 'Canvas JSON', purpose: 'Repairs, reads, patches and writes canvas.json.' },
      sfx_catalog_tool: {
        name: 'Sound effects',
        purpose: 'Finds sound effects, makes them and puts them to use.',
      },
    },
  },
};
