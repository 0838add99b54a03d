/**
 * English messages about chat answers, workflow runs and the film or canvas they work on. Names in
 * double braces, such as {{stage}} or {{reason}}, are filled in by key, so a changed name would
 * leave its gap unfilled. Some entries are not whole sentences: notOrdered and madeWithoutPictures
 * begin in lower case and need a subject before them, while nodesNotGenerated ends in a colon and
 * needs a list after it. The planFault group holds one text for each kind of fault, and all but
 * format name the {{file}}. Words in quotation marks repeat buttons, cards or replies, and have to
 * match what the user sees or writes.
 */
export default {
  chatRuns: {
    beingReverted: 'Messages of this chat are being taken back. Please send yours again in a moment.',
    beingAnswered: 'This message is being answered already.',
    toolsOnly: 'Done. The tool calls below tell what was done.',
    nothingDone: 'Nothing was done. The tool calls below tell why.',
    stepNotFinished:
      'The step "{{stage}}" failed several times, so the run has stopped. Write "continue" to try again.',
    stepLimit: 'The run became too long and stopped before its end. Write "continue" to go on.',
    replyFiltered:
      "The model's service has withheld the answer because of its content. Put it in other words.",
    replyCut: 'The answer was cut off at the model\'s greatest length. Write "continue" to go on.',
    replyEmpty: 'The model answered nothing. Ask again, or choose another model.',
    textNotFinished: 'The model has not finished the text. Ask for a shorter one.',
    workCut: 'What was to be written is longer than the greatest answer of the model, and is not finished.',
    writeRefused: 'This step is not done: its file was not written as it should be.\n{{reason}}',
    filesMissing:
      'The film uses files that do not exist: {{names}}. Please say once more how it should be cut.',
    nothingWritten: 'No file was written.',
    nothingToMake: 'There is nothing that could be made, and nothing new to cut.',
    notOrdered: 'was not ordered. The card “Asset graph ready” makes up for it',
    notCut: 'The editor has cut nothing: the page is still the empty template. Press “Start editing” again.',
    notCutIn:
      'The film is as it was, and does not follow the canvas yet: {{names}}. Press “Start editing” again.',
    nothingEdited: 'The editor has not changed the film. Say exactly what should be different.',
    workflowCanceled: 'The workflow was cancelled.',
    nodesNotGenerated:
      'These nodes could not be generated. To try again, use their own buttons on the canvas:',
    madeWithoutPictures: 'was made from words alone, since the gateway refuses its pictures. {{reason}}',
    projectMissing: 'The project does not exist.',
    episodeMissing: 'The episode that this message is about no longer exists. Nothing was changed.',
    planFault: {
      missing: '{{file}} is not there yet. Say in the talk which film you want.',
      json: '{{file}} is damaged and can’t be read. Say “repair the canvas” in the talk, then try again.',
      format:
        'The canvas is empty. Say in the talk which film you want, or “rebuild the canvas” where it is planned.',
      text: '{{file}} is not finished, so it can’t be approved yet. Complete it with “Open editor”, or have it written anew with “Request changes”.',
    },
    alreadyGenerating: 'The assets are being generated already.',
  },
};
