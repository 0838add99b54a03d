export default {
  notification: {
    orchestratorAwaitingTitle: 'Confirmation needed',
    orchestratorAwaitingBody: '"{{topic}}" needs your confirmation — open the project to continue',
    orchestratorCompletedTitle: 'Orchestrator finished',
    orchestratorCompletedBody: '"{{topic}}" is ready — open the project to view results',
    orchestratorFailedTitle: 'Orchestrator failed',
    orchestratorFailedBody: '"{{topic}}" encountered an error — open the project for details',
    orchestratorAbortedTitle: 'Orchestrator stopped',
    orchestratorAbortedBody: '"{{topic}}" was stopped',
  },
};
