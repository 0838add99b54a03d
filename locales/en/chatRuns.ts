export default {
  chatRuns: {
    beingReverted: 'Messages of this chat are being taken back. Please send yours again in a moment.',
    beingAnswered: 'This message is being answered already.',
    workflowCanceled: 'The workflow was cancelled.',
    nodesNotGenerated: 'These nodes could not be generated:',
    projectMissing: 'The project does not exist.',
    canvasNotReady: 'canvas.json is not ready yet, so the assets cannot be generated.',
    alreadyGenerating: 'The assets are being generated already.',
  },
};
