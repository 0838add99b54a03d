export default {
  chatRuns: {
    beingReverted: 'Messages of this chat are being taken back. Please send yours again in a moment.',
    beingAnswered: 'This message is being answered already.',
    workflowCanceled: 'The workflow was cancelled.',
    nodesNotGenerated: 'These nodes could not be generated:',
  },
};
