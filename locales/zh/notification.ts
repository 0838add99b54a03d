/**
 * Chinese titles and bodies for notifications. The names {{topic}} and {{file}} stay as in
 * English, since both languages are given the same values; withoutService has its own
 * secretsUnreadable.
 */
export default {
  notification: {
    orchestratorAwaitingTitle: '需要你的确认',
    orchestratorAwaitingBody: '「{{topic}}」需要你的确认，请打开项目继续操作',
    orchestratorCompletedTitle: '编排任务完成',
    orchestratorCompletedBody: '「{{topic}}」已完成，请打开项目查看结果',
    orchestratorFailedTitle: '编排任务失败',
    orchestratorFailedBody: '「{{topic}}」处理失败，请打开项目查看详情',
    orchestratorAbortedTitle: '编排任务已中止',
    orchestratorAbortedBody: '「{{topic}}」已中止',
    fileDamagedTitle: '有文件无法读取',
    settingsReplaced: '设置已恢复为默认值。原文件保存为 {{file}}',
    secretsUnreadable: '已保存的登录信息和 Key 无法读取，请重新登录，并重新输入自己的 Key',
    databaseReplaced: '对话和任务记录已重新开始。原文件保存为 {{file}}',
  },
};
