/**
 * For a version without an account service. What stands under "withoutService" takes the place of the text that has the
 * same key without that name; "leftOut" fills the rooms that stay empty.
 */
export default {
  leftOut: {
    skills: {
      title: '这个版本没有技能市场',
      text: '内置技能照常可用。自己的技能，放进用户目录下的 .tessaloom/skills 文件夹即可。',
    },
    inspiration: {
      title: '这个版本没有订阅源和日报',
      text: '有了想法，可以直接在首页新建项目，把主题、链接或文件交给智能体。',
    },
    classroom: {
      title: '这个版本没有小课堂',
      text: '想再看一遍基本介绍，可以打开设置，点右上角的「新手引导」。',
    },
    prompts: {
      title: '这个版本没有提示词图库',
      text: '在项目里把想法告诉智能体，让它写成提示词。',
    },
    filmTools: {
      title: '这个版本不能用这个工具',
      text: '它要经过账号的云存储，把视频和声音交给模型。从图片开始的视频，可以在项目的画布上生成。',
    },
    stock: {
      title: '这个版本没有在线图库',
      text: '把电脑里的图片和视频添加到项目素材里，就能用在画布和影片中。',
    },
  },
  withoutService: {
    failures: {
      gatewayNotSetUp: '还不能使用模型网关：请在设置中填写它的地址和密钥',
      keyRefused: '模型网关拒绝了密钥，请在设置中检查密钥（{{message}}）',
      storageSignedOut: '这一步要用到云存储，这个版本没有',
    },
    notification: {
      secretsUnreadable: '已保存的 Key 无法读取，请重新输入',
    },
    settings: {
      gateway: { signedOutHint: '填写你自己的网关地址和 Key 并验证。' },
      fonts: {
        description: '查看字幕可用的字体。',
        glyphCheckRecommendFull: '这种字体没有这些字符，请换一种字体再检查。',
      },
      models: { desc: '新项目与各类生成任务默认使用的模型。请填写你的网关提供的模型名称。' },
    },
    about: { clickVersion: '应用版本' },
    scheduledTasks: {
      empty: '暂无定时任务',
      memoryHint: '在此查看执行状态并手动触发任务。',
    },
    marketplace: {
      installedEmpty: '还没有自己的技能。把它放进用户目录下的 .tessaloom/skills 文件夹即可。',
    },
    onboarding: {
      homeTour: { card2Desc: '技能页列出智能体会用的技能，设置可配置 API 密钥与应用选项。' },
    },
    assets: {
      sfx: { emptyCatalogHint: '可以从剪映/CapCut 导入音效，或把音频文件添加到项目素材里。' },
    },
    editingLibrary: {
      sfx: { empty: '还没有音效。可以在项目的素材里，从剪映/CapCut 导入' },
    },
    canvas: {
      digitalHuman: { modelUnavailable: '这个版本没有云存储，不能生成数字人视频' },
      aiMultiDialogue: { modelUnavailable: '这个版本没有云存储，不能生成多角色对话' },
      quorvelStudio: { modelUnavailable: '这个版本不能使用这个节点' },
    },
    chat: {
      canvasReady: {
        noStorage:
          '画布上的数字人或克隆音色要用到云存储，这个版本没有：为它们准备的素材会照常计费，它们却做不出来。请先让智能体换一种做法。',
      },
    },
  },
};
