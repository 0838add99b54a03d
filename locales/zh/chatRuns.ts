export default {
  chatRuns: {
    beingReverted: '正在撤回此对话中的消息，请稍后再发送。',
    beingAnswered: '这条消息已在处理中。',
    workflowCanceled: '工作流已取消。',
    nodesNotGenerated: '以下节点没有生成成功：',
    projectMissing: '项目不存在',
    canvasNotReady: 'canvas.json 尚未就绪，无法启动资产生成',
    alreadyGenerating: '资产生成工作流已在运行中',
  },
};
