// Names and purposes for people. Agents know skills and tools by their ids.
export default {
  skills: {
    builtin: {
      'browser-control-skill': { name: '浏览器助手', purpose: '在你登录过的浏览器里查资料、截图、发文章。' },
      'embedded-captions': { name: '可读字幕', purpose: '给口播、旁白和对白配上读得完、不挡脸的字幕。' },
      'ffmpeg-skill': { name: '音视频处理', purpose: '裁剪、拼接、转码、混音、变速、压缩。' },
      'general-video': { name: '素材剪辑', purpose: '把现成的视频、图片和声音剪成一条片子。' },
      'motion-graphics': { name: '动态图形', purpose: '用文字、图形和数据讲清一件事。' },
      'prompt-master-skill': {
        name: '提示词写作',
        purpose: '把想法写成图片、视频和音效的提示词，也会改写旧的。',
      },
      'react-flow-skill': { name: '画布搭建', purpose: '把方案变成画布上的节点和连线。' },
      'short-drama-skill': { name: '竖屏短剧', purpose: '从人物设定、分集到剧本和分镜。' },
      'talking-head-recut': { name: '口播卡片', purpose: '在口播画面上加要点、数字和图片，让节奏更紧。' },
      'video-editing': { name: '剪辑总入口', purpose: '听懂剪辑需求，选出合适的做法。' },
      zeravurarus: { name: '影片合成', purpose: '把画面、声音和动画合成一部可以导出的影片。' },
    },
    tools: {
      web_search_tool: { name: '网络搜索', purpose: '检索网络信息并整理结果。' },
      image_generation_tool: { name: '图片生成', purpose: '生成和调整图片素材。' },
      audio_generation_tool: { name: '音频生成', purpose: '生成音频和声音素材。' },
      image_modification_tool: { name: '图片修改', purpose: '基于现有图片进行修改、调整或重新生成。' },
      video_generation_tool: {
        name: '视频生成',
        purpose: '根据文本提示生成视频素材，支持参考图，异步提交后台任务。',
      },
      workspace_tool: { name: '文件管理', purpose: '读取、写入、编辑、列出项目目录下的文件。' },
      ffmpeg_tool: {
        name: '音视频处理',
        purpose: '基于 ffmpeg 的音视频处理：格式转换、裁剪拼接、压缩、字幕等。',
      },
      pdf_to_images_tool: { name: 'PDF 转图片', purpose: '将 PDF 文件逐页转换为图片。' },
      ppt_generation_tool: { name: 'PPT 生成', purpose: '从脚本大纲生成可编辑的 .pptx 演示文稿。' },
      exec_tool: { name: '命令执行', purpose: '安全执行 Shell 命令，支持超时控制和输出限制。' },
      web_fetch_tool: { name: '网页抓取', purpose: '抓取网页内容并提取为 Markdown 或纯文本。' },
      pexels_search_tool: { name: 'Pexels 素材搜索', purpose: '搜索 Pexels 免费图片和视频素材。' },
      social_download_tool: {
        name: '社媒采集',
        purpose: '把小红书、抖音、快手、B 站和视频号的作品下载到项目素材。',
      },
      local_asr_tool: {
        name: '语音转写',
        purpose: '使用本地 sherpa-onnx 将项目内音频/视频转写为文本或 SRT 字幕。',
      },
      zeravurarus_tool: { name: 'ZeravUraru 剪辑', purpose: 'ZeravUraru 工作室、渲染与编辑工具。' },
      workflow_orchestration_tool: { name: '工作流编排', purpose: '派发、查询与取消多步骤工作流。' },
      vudezi_brief_tool: {
        name: 'Vudezi Brief',
        purpose: '更新 viral-replicate 的 vudezi-brief.json（结构字段）。',
      },
      visual_spec_tool: { name: 'Visual Spec', purpose: '读取与更新 visual-spec.json（画风与画幅 SSOT）。' },
      canvas_json_tool: { name: 'Canvas JSON', purpose: '修复、读取错误上下文、补丁与写入 canvas.json。' },
      sfx_catalog_tool: { name: '音效目录', purpose: '搜索、生成与应用目录音效。' },
    },
  },
};
