import { spawnSync } from 'node:child_process'
import { findBrowser } from '../find-browser.mjs'
import { installDebianPackages, isDebianRoot } from './debian.mjs'
import { say, Unable } from './run.mjs'

function hasKoreanLetters() {
  if (process.platform !== 'linux') return true
  const { stdout } = spawnSync('fc-list', [':lang=ko', 'family'], { encoding: 'utf8' })
  return Boolean(stdout?.trim())
}

export const browser = {
  isReady: () => findBrowser() !== undefined && hasKoreanLetters(),

  async prepare() {
    if (isDebianRoot()) {
      await installDebianPackages([
        ...(findBrowser() ? [] : ['chromium']),
        ...(hasKoreanLetters() ? [] : ['fonts-noto-cjk']),
      ])
    }
    if (!findBrowser()) {
      throw new Unable(
        'No browser found. Install Google Chrome, Microsoft Edge or Chromium, or name one in PELMORIA_BROWSER.',
      )
    }
    if (!hasKoreanLetters())
      say('No Korean font found. Install one, for instance the package fonts-noto-cjk.')
  },
}
