import { macScript } from './scripts'
import { runFirst } from './system-programs'

/** Hides or shows the browser and, for an installed app, the small program that owns the app's windows. */
const SET_HIDDEN = `
ObjC.import('AppKit')
function run([verb, browser, name]) {
  for (const app of $.NSWorkspace.sharedWorkspace.runningApplications.js) {
    const installed = app.localizedName.js === name && /\\.app\\.[a-p]{32}$/.test(app.bundleIdentifier.js || '')
    if (!installed && app.processIdentifier !== Number(browser)) continue
    if (verb === 'hide') app.hide
    else app.unhide
  }
}`

/**
 * Hides or shows all windows, since on macOS a program cannot hide a single window of another one. Minimised windows
 * then disappear from the Dock too. Never tried on macOS.
 */
export async function setMacApplicationHidden(hidden: boolean, browser: number, name: string): Promise<void> {
  await runFirst([macScript(SET_HIDDEN, hidden ? 'hide' : 'show', String(browser), name)])
}
