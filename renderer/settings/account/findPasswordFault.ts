const MIN_LENGTH = 6;

/** The text key of the first reason not to send a change of password. */
export function findPasswordFault(passwords: {
  old: string;
  new: string;
  again: string;
}): string | undefined {
  if (!passwords.old || !passwords.new || !passwords.again) return 'account.emailPasswordRequired';
  if (passwords.new !== passwords.again) return 'account.passwordMismatch';
  return passwords.new.length < MIN_LENGTH ? 'account.passwordMinLength' : undefined;
}
