import { existsSync } from 'node:fs'
import path from 'node:path'
import type { SaveOptions } from '../desktop-platform'
import { TEXTS } from '../texts'
import { appleScript, powerShell, quote } from './scripts'
import { type Command, runFirst } from './system-programs'

/** Opens the operating system's folder chooser. Null when the person cancels, undefined when there is none. */
export async function chooseFolder(
  running: Set<number>,
  start: string,
  parent?: number,
): Promise<string | null | undefined> {
  return chosenPath(folderChoosers(process.platform, start, parent), running)
}

/**
 * Opens the operating system's save dialog, which asks before replacing a file. Null when the person cancels, undefined
 * when there is no such dialog.
 */
export async function chooseSavePath(
  running: Set<number>,
  options: SaveOptions,
  parent?: number,
): Promise<string | null | undefined> {
  const chosen = await chosenPath(saveDialogs(process.platform, options, parent), running)
  // Some dialogs do not add the extension. Add it, unless that names an existing file: nobody has asked whether to
  // replace it.
  const ending = `.${options.filter.extension}`
  if (!chosen || chosen.toLowerCase().endsWith(ending)) return chosen
  return existsSync(chosen + ending) ? chosen : chosen + ending
}

/** The owner window for dialogs of Windows, which would otherwise open behind the browser's windows. */
const ON_TOP = '(New-Object System.Windows.Forms.Form -Property @{ TopMost = $true })'

/** Null when the person cancels, undefined when the system has no such dialog. */
async function chosenPath(dialogs: Command[], running: Set<number>): Promise<string | null | undefined> {
  const result = await runFirst(dialogs, { running })
  if (!result) return undefined
  return result.code === 0 ? result.output.replace(/\r?\n$/, '') || null : null
}

/** Native message box for when no window is open. False if the system has none. */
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
    const show = `if ($d.ShowDialog(${ON_TOP}) -eq 'OK') { [Console]::Write($d.SelectedPath) } else { exit 1 }`
    return [powerShell(`${chooser}; $d.SelectedPath = ${quote(start)}; ${show}`)]
  }
  return [
    [
      'zenity',
      '--file-selection',
      '--directory',
      `--title=${TEXTS.chooseFolder}`,
      `--filename=${start}/`,
      ...attachArgs(parent),
    ],
    ['kdialog', '--title', TEXTS.chooseFolder, '--getexistingdirectory', start],
  ]
}

function saveDialogs(
  platform: NodeJS.Platform,
  { title, suggested, filter }: SaveOptions,
  parent?: number,
): Command[] {
  const { dir, base } = path.parse(suggested)
  const pattern = `*.${filter.extension}`
  if (platform === 'darwin') {
    const dialog =
      'choose file name with prompt (item 1 of argv) default name (item 2 of argv) default location (POSIX file (item 3 of argv))'
    return [appleScript(`POSIX path of (${dialog})`, title, base, dir)]
  }
  if (platform === 'win32') {
    const settings = {
      Title: title,
      InitialDirectory: dir,
      FileName: base,
      Filter: `${filter.name}|${pattern}`,
    }
    const steps = [
      '$d = New-Object System.Windows.Forms.SaveFileDialog',
      ...Object.entries(settings).map(([name, value]) => `$d.${name} = ${quote(value)}`),
      `if ($d.ShowDialog(${ON_TOP}) -eq 'OK') { [Console]::Write($d.FileName) } else { exit 1 }`,
    ]
    return [powerShell(steps.join('; '))]
  }
  return [
    [
      'zenity',
      '--file-selection',
      '--save',
      '--confirm-overwrite',
      `--title=${title}`,
      `--filename=${suggested}`,
      `--file-filter=${filter.name} | ${pattern}`,
      ...attachArgs(parent),
    ],
    ['kdialog', '--title', title, '--getsavefilename', suggested, `${filter.name} (${pattern})`],
  ]
}

const attachArgs = (parent?: number): string[] =>
  parent === undefined ? [] : ['--modal', `--attach=${parent}`]

function messageBoxes(platform: NodeJS.Platform, title: string, message: string): Command[] {
  if (platform === 'darwin') {
    const dialog =
      'display dialog (item 2 of argv) with title (item 1 of argv) buttons {"OK"} default button 1'
    return [appleScript(dialog, title, message)]
  }
  if (platform === 'win32') {
    const texts = `${quote(message)}, ${quote(title)}`
    return [powerShell(`[void][System.Windows.Forms.MessageBox]::Show(${ON_TOP}, ${texts})`)]
  }
  return [
    ['zenity', '--info', '--no-markup', `--title=${title}`, `--text=${message}`],
    ['kdialog', '--title', title, '--msgbox', message],
  ]
}
