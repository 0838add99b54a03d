/**
 * Chinese messages about chat answers and workflow runs. The name {{stage}} stays untranslated
 * because it is filled in by key, and nodesNotGenerated ends in a colon because a list follows.
 */
export default {
  chatRuns: {
    beingReverted: '正在撤回此对话中的消息，请稍后再发送。',
    beingAnswered: '这条消息已在处理中。',
    stepNotFinished: '「{{stage}}」环节多次尝试后仍未完成，本次运行已停止。回复「继续」可重试。',
    stepLimit: '本次运行步骤过多，未完成就已停止。回复「继续」可接着执行。',
    replyFiltered: '模型服务因内容审核没有给出完整回答，请换一种说法再试。',
    replyCut: '回答达到模型的最大长度而被截断。回复「继续」可接着输出。',
    textNotFinished: '模型没有写完这段文字，请改短一些再试。',
    nothingEdited: '剪辑师没有改动影片。请具体说明要改哪里。',
    workflowCanceled: '工作流已取消。',
    nodesNotGenerated: '以下节点没有生成成功，可在画布上打开节点重新生成：',
    projectMissing: '项目不存在',
    canvasNotReady: 'canvas.json 尚未就绪，无法启动资产生成',
    alreadyGenerating: '资产生成工作流已在运行中',
  },
};
