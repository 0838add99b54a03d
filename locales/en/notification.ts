/**
 * English titles and bodies for notifications. The orchestrator entries come in pairs, and each
 * body takes a {{topic}}. The three bodies about unreadable data stand beside the one title
 * fileDamagedTitle. Without an account service, the entry of the same key under withoutService
 * replaces secretsUnreadable.
 */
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
    fileDamagedTitle: 'A file cannot be read',
    settingsReplaced: 'The settings are back to their defaults. The old file is kept as {{file}}',
    secretsUnreadable:
      'The stored sign-in and keys cannot be read. Sign in again, and enter your own keys anew',
    databaseReplaced: 'Chats and tasks begin anew. The old file is kept as {{file}}',
  },
};
