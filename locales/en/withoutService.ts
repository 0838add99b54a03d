/**
 * For a version without an account service. What stands under "withoutService" takes the place of the text that has the
 * same key without that name; "leftOut" fills the rooms that stay empty.
 */
export default {
  leftOut: {
    skills: {
      title: 'This version has no skill market',
      text: 'The built-in skills work as ever. Put skills of your own into .tessaloom/skills in your home folder.',
    },
    inspiration: {
      title: 'This version has no feeds and daily reports',
      text: 'If you have an idea, create a project on the home page and give the agents a topic, a link or files.',
    },
    classroom: {
      title: 'This version has no courses',
      text: 'To see the introduction again, press “Onboarding” in the settings.',
    },
    prompts: {
      title: 'This version has no prompt gallery',
      text: 'Tell the agents of a project what you have in mind, and have them write the prompt.',
    },
    filmTools: {
      title: 'This tool does not work in this version',
      text: 'It hands films and sounds to the model through the cloud storage of an account. Videos that start from a picture are made on the canvas of a project.',
    },
    stock: {
      title: 'This version has no stock pictures and films',
      text: 'Add pictures and films from your computer to the project, and use them on the canvas and in the film.',
    },
  },
  withoutService: {
    failures: {
      gatewayNotSetUp: 'The model gateway is not set up: enter its address and key in the settings',
      keyRefused: 'The model gateway refuses the key. Check it in the settings ({{message}})',
      storageSignedOut: 'This needs cloud storage, which this version does not have',
    },
    notification: {
      secretsUnreadable: 'The stored keys cannot be read. Enter them anew',
    },
    settings: {
      gateway: { signedOutHint: 'Enter the address and key of your own gateway and validate them.' },
      fonts: {
        description: 'The fonts for captions.',
        glyphCheckRecommendFull: 'This font lacks these characters. Choose another one and check again.',
      },
      models: {
        desc: 'What new projects and generation tasks use. Enter the names of models that your gateway offers.',
      },
    },
    about: { clickVersion: 'App version' },
    scheduledTasks: {
      empty: 'No scheduled tasks',
      memoryHint: 'View execution status and trigger tasks manually.',
    },
    marketplace: {
      installedEmpty: 'No skills of your own yet. Put them into .tessaloom/skills in your home folder.',
    },
    onboarding: {
      homeTour: {
        card2Desc: 'See which skills the agents have, and set API keys and app options in the settings.',
      },
    },
    assets: {
      sfx: { emptyCatalogHint: 'Import sounds from Jianying/CapCut, or add audio files to the project.' },
    },
    editingLibrary: {
      sfx: { empty: "No sounds yet. Import some from Jianying/CapCut among a project's assets" },
    },
    canvas: {
      digitalHuman: { modelUnavailable: 'This version has no cloud storage, which talking people need' },
      aiMultiDialogue: { modelUnavailable: 'This version has no cloud storage, which these dialogues need' },
      quorvelStudio: { modelUnavailable: 'This node does not work in this version' },
    },
    chat: {
      canvasReady: {
        noStorage:
          'Talking people and cloned voices on this canvas need cloud storage, which this version does not have. They could not be made, yet the media for them would be paid for. Ask the agents to do without them first.',
      },
    },
  },
};
