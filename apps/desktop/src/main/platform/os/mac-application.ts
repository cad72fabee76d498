import { macScript } from './scripts'
import { runFirst } from './system-programs'

/** The windows of an installed app belong to a small program of the app's name, ordinary ones to the browser. */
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
 * macOS lets no program hide a single window of another, but it can hide them all. Minimised windows then leave the
 * Dock too. Written from the documentation.
 */
export async function setMacApplicationHidden(hidden: boolean, browser: number, name: string): Promise<void> {
  await runFirst([macScript(SET_HIDDEN, hidden ? 'hide' : 'show', String(browser), name)])
}
