import { type HelperProgram, startHelper } from './helperProgram';

const APPLE_SCRIPT = `function run([title, body]) {
  const app = Application.currentApplication();
  app.includeStandardAdditions = true;
  app.displayNotification(body, { withTitle: title });
}`;

const POWERSHELL_SCRIPT = `
Add-Type -AssemblyName System.Windows.Forms, System.Drawing
$icon = New-Object System.Windows.Forms.NotifyIcon
$icon.Icon = [System.Drawing.SystemIcons]::Application
$icon.Visible = $true
$icon.add_BalloonTipClicked({ $script:clicked = $true })
$icon.ShowBalloonTip(10000, $env:NOTICE_TITLE, $env:NOTICE_BODY, 'None')
for ($i = 0; $i -lt 100 -and -not $clicked; $i++) { [System.Windows.Forms.Application]::DoEvents(); Start-Sleep -Milliseconds 100 }
if ($clicked) { 'clicked' }
$icon.Dispose()`;

/** The helpers print something when the user clicks on the notice. */
function helperFor(title: string, body: string): HelperProgram {
  if (process.platform === 'darwin') {
    return { program: 'osascript', args: ['-l', 'JavaScript', '-e', APPLE_SCRIPT, title, body] };
  }
  if (process.platform === 'win32') {
    return {
      program: 'powershell.exe',
      args: ['-NoProfile', '-STA', '-Command', POWERSHELL_SCRIPT],
      // Windows shows no notice without a text.
      environment: { NOTICE_TITLE: title, NOTICE_BODY: body || title },
    };
  }
  const plain = body.replaceAll('&', '&amp;').replaceAll('<', '&lt;');
  return { program: 'notify-send', args: ['--action=default=Open', '--', title, plain] };
}

/** Longer than a helper needs to find out that it cannot show anything. */
const SHOWN_MS = 1000;

/** Shows a notice without a window. Fails when the system has no way to. */
export function showSystemNotice(title: string, body: string, onClick = () => {}): Promise<void> {
  return new Promise((resolve, reject) => {
    // It stays until the notice is gone.
    const child = startHelper(helperFor(title, body), (error, output) => {
      if (error) reject(new Error('Notifications are not supported'));
      else resolve();
      if (output.trim()) onClick();
    });
    child.unref();
    setTimeout(resolve, SHOWN_MS).unref();
  });
}
