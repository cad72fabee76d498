import { TEXTS } from '../texts'
import { appleScript, powerShell, quoted } from './scripts'
import { type Command, runFirst } from './system-programs'

/** The operating system's own folder chooser. Null when the person cancels, undefined when there is none. */
export async function chooseFolder(
  running: Set<number>,
  start: string,
  parent?: number,
): Promise<string | null | undefined> {
  const result = await runFirst(folderChoosers(process.platform, start, parent), { running })
  if (!result) return undefined
  return result.code === 0 ? result.output.replace(/\r?\n$/, '') || null : null
}

/** A message box of the operating system, for when there is no window to say it in. False: there is none either. */
export async function showMessage(running: Set<number>, title: string, message: string): Promise<boolean> {
  return (await runFirst(messageBoxes(process.platform, title, message), { running })) !== undefined
}

function folderChoosers(platform: NodeJS.Platform, start: string, parent?: number): Command[] {
  if (platform === 'darwin') {
    return [
      appleScript('POSIX path of (choose folder default location (POSIX file (item 1 of argv)))', start),
    ]
  }
  if (platform === 'win32') {
    const chooser = '$d = New-Object System.Windows.Forms.FolderBrowserDialog'
    const show = "if ($d.ShowDialog() -eq 'OK') { [Console]::Write($d.SelectedPath) } else { exit 1 }"
    return [powerShell(`${chooser}; $d.SelectedPath = ${quoted(start)}; ${show}`)]
  }
  const attached = parent === undefined ? [] : ['--modal', `--attach=${parent}`]
  return [
    [
      'zenity',
      '--file-selection',
      '--directory',
      `--title=${TEXTS.chooseFolder}`,
      `--filename=${start}/`,
      ...attached,
    ],
    ['kdialog', '--title', TEXTS.chooseFolder, '--getexistingdirectory', start],
  ]
}

function messageBoxes(platform: NodeJS.Platform, title: string, message: string): Command[] {
  if (platform === 'darwin') {
    const dialog =
      'display dialog (item 2 of argv) with title (item 1 of argv) buttons {"OK"} default button 1'
    return [appleScript(dialog, title, message)]
  }
  if (platform === 'win32') {
    return [powerShell(`[void][System.Windows.Forms.MessageBox]::Show(${quoted(message)}, ${quoted(title)})`)]
  }
  return [
    ['zenity', '--info', '--no-markup', `--title=${title}`, `--text=${message}`],
    ['kdialog', '--title', title, '--msgbox', message],
  ]
}
