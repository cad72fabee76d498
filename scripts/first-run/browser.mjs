/*
 * Provides a browser and, on Linux, a font with Korean letters. As root on Debian it installs what
 * is missing; after that, a missing browser ends the preparation, while a missing font is only
 * reported.
 */
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import { findBrowser } from '../find-browser.mjs'
import { installDebianPackages, isDebianRoot } from './debian.mjs'
import { say, Unable } from './run.mjs'

async function hasKoreanLetters() {
  if (process.platform !== 'linux') return true
  try {
    // `fc-list` also succeeds when no font matches, so its output decides.
    const { stdout } = await promisify(execFile)('fc-list', [':lang=ko', 'family'])
    return stdout.trim() !== ''
  } catch {
    return false // fontconfig is not installed
  }
}

export const browser = {
  isReady: async () => findBrowser() !== undefined && (await hasKoreanLetters()),

  async prepare() {
    if (isDebianRoot()) {
      await installDebianPackages([
        ...(findBrowser() ? [] : ['chromium']),
        ...((await hasKoreanLetters()) ? [] : ['fonts-noto-cjk']),
      ])
    }
    // Searches again, since the result of the installation is not looked at.
    if (!findBrowser()) {
      throw new Unable(
        'No browser found. Install Google Chrome, Microsoft Edge or Chromium, or name one in PELMORIA_BROWSER.',
      )
    }
    if (!(await hasKoreanLetters()))
      say('No Korean font found. Install one, for instance the package fonts-noto-cjk.')
  },
}
