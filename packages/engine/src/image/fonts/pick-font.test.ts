/*
 * Runs pickFont as if on Windows, with WINDIR pointing at a temporary folder, so the fonts
 * installed on the test machine play no part. File names decide which listed system fonts count as
 * installed, while the copied contents decide which faces they give.
 */
import { copyFileSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect } from 'vitest'
import { fontCollection, NANUM, NANUM_BOLD, testWithFonts as test } from '../../../testing/fonts'
import { tempFolder } from '../../../testing/temp-db'
import { pickFont } from './pick-font'

/** A fake Windows font folder. */
const windows = (fonts: Record<string, string>) => {
  const folder = tempFolder()
  mkdirSync(path.join(folder, 'Fonts'))
  for (const [name, font] of Object.entries(fonts)) copyFileSync(font, path.join(folder, 'Fonts', name))
  const pick = async (bold: boolean, text = '자막') => {
    const { face, synthBold } = await pickFont({ font: 'sans', bold }, text, 'win32', { WINDIR: folder })
    return [face.subfamily, synthBold]
  }
  return { folder: path.join(folder, 'Fonts'), pick }
}

test('the file in the wanted weight wins; a missing bold is drawn from the regular one', async () => {
  const both = windows({ 'malgun.ttf': NANUM, 'malgunbd.ttf': NANUM_BOLD })
  expect([await both.pick(false), await both.pick(true)]).toEqual([
    ['Regular', false],
    ['Bold', false],
  ])
  // With no bold twin installed, the regular file stays a candidate and pickFace falls back to its
  // first face.
  expect(await windows({ 'malgun.ttf': NANUM }).pick(true)).toEqual(['Regular', true])
})

test('a collection gives the face in the wanted weight', async () => {
  const pc = windows({})
  // Bold comes first, so taking the first face would fail the regular case.
  writeFileSync(path.join(pc.folder, 'gulim.ttc'), fontCollection(NANUM_BOLD, NANUM))
  expect([await pc.pick(false), await pc.pick(true)]).toEqual([
    ['Regular', false],
    ['Bold', false],
  ])
})

test('a letter that no font has leaves the first choice, and links and broken files do not count', async () => {
  const pc = windows({ 'malgun.ttf': NANUM, 'malgunbd.ttf': NANUM_BOLD })
  // Three of the four characters are covered, counting the blank. No font scores four, and a later
  // equal score does not replace the first.
  expect(await pc.pick(false, '자막 \u{10ffff}')).toEqual(['Regular', false])
  const poor = windows({})
  writeFileSync(path.join(poor.folder, 'malgun.ttf'), 'no font')
  // isInstalled uses lstat, which sees the link itself and not the font behind it.
  symlinkSync(NANUM, path.join(poor.folder, 'gulim.ttc'))
  await expect(poor.pick(false)).rejects.toThrow('이 PC에서 한글 글꼴을 찾지 못했어요')
})
