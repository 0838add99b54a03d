/** Who may know whom. Each rule's comment names the right way round. */
const mainSubsystem = '^main/([^/]+)/';

module.exports = {
  forbidden: [
    {
      name: 'common-knows-nobody',
      comment:
        'common/ holds pure rules: pass what it needs in as an argument. (It may look up words in locales/.)',
      severity: 'error',
      from: { path: '^common/' },
      to: { path: '^(bridge|main|renderer|platform|tests|scripts)/' },
    },
    {
      name: 'only-the-lookup-reads-the-tables',
      comment: 'Look texts up through common/text.',
      severity: 'error',
      from: { pathNot: '^(common/text|locales)/' },
      to: { path: '^locales/' },
    },
    {
      name: 'bridge-knows-common',
      comment: 'Types that cross the bridge live in bridge/ or common/.',
      severity: 'error',
      from: { path: '^bridge/' },
      to: { path: '^(main|renderer|platform|tests|scripts)/' },
    },
    {
      name: 'platform-knows-no-application',
      comment: 'Hand what the layer needs in as an option. (Tests may use the stand-ins.)',
      severity: 'error',
      from: { path: '^platform/', pathNot: ['\\.(test|bench)\\.ts$', '^platform/agents/testing/'] },
      to: { path: '^(main|renderer|bridge|common|tests|scripts)/' },
    },
    {
      name: 'rules-and-agent-framework-without-circles',
      comment: 'Put what two files need of each other into a file below both.',
      severity: 'error',
      from: { path: '^(common|platform/agents)/' },
      to: { circular: true },
    },
    {
      name: 'windows-ask-through-the-bridge',
      comment:
        'Ask main/ through appBridge. For windows too are only the names of the agent framework, how it counts, what is a secret, and how Markdown is read.',
      severity: 'error',
      from: { path: '^renderer/' },
      to: {
        path: '^(main|platform|tests|scripts)/',
        pathNot: '^platform/(agents/(names|memory/tokens)|(secrets|markdown)/index)\\.ts$',
      },
    },
    {
      name: 'main-sends-through-the-bridge',
      comment: 'Tell the windows by an event channel.',
      severity: 'error',
      from: { path: '^main/' },
      to: { path: '^renderer/' },
    },
    {
      name: 'subsystems-of-main-by-their-index',
      comment: 'Use another subsystem through its index.ts, and export there what others may use.',
      severity: 'error',
      from: { path: mainSubsystem },
      to: { path: mainSubsystem, pathNot: ['^main/$1/', '^main/[^/]+/index\\.ts$'] },
    },
    {
      name: 'subsystems-of-renderer-by-their-index',
      comment: 'Use another subsystem through its index.ts, and export there what others may use.',
      severity: 'error',
      from: { path: '^renderer/([^/]+)/' },
      to: {
        path: '^renderer/([^/]+)/',
        pathNot: ['^renderer/$1/', '^renderer/[^/]+/index\\.tsx?$', '\\.css$'],
      },
    },
  ],
  options: {
    doNotFollow: { path: 'node_modules' },
    exclude: { path: '(^|/)dist/' },
    tsPreCompilationDeps: true,
    tsConfig: { fileName: 'tsconfig.json' },
    enhancedResolveOptions: { extensions: ['.ts', '.tsx', '.js', '.json'] },
  },
};
