/*
 * Checks two complete decks, the skill's example and a generated sample, by loading them through
 * the same engine calls as any other deck. The expected titles, labels and counts mirror the
 * content of those decks, so editing a deck means editing them too.
 */
import { cpSync } from 'node:fs'
import { exampleDeckDir, writeSampleDeck } from '@pelmoria/stand-ins/slides'
import { expect, test } from 'vitest'
import { openDeck } from '../../testing/deck-fixture'

test("the skill's example loads whole, and each of its layouts makes a slide", async () => {
  const { dir, call, act } = openDeck(null)
  cpSync(exampleDeckDir(), dir, { recursive: true })
  const { title, frames, layouts } = await call('slides.read')
  expect(title).toBe('새벽장 3분기 보고')
  expect(frames.map(({ transition }) => transition)).toEqual([null, null, null, 'slide', 'slide', null])
  expect(layouts.map(({ label }) => label)).toEqual(['표지', '숫자 세 개', '두 단'])
  for (const { html } of frames) expect(html).toMatch(/<aside [^>]*data-notes>/)

  for (const { name } of layouts) await act({ kind: 'add', after: null, layout: name })
  const pages = (await call('slides.read')).frames
  // The example's six slides plus one from each of its three layouts.
  expect(pages).toHaveLength(9)
  for (const { html } of [...pages, ...layouts]) {
    expect(html).toContain('<style data-pelmoria-theme="deck">')
    // No stylesheet link may remain, and every `src` must be a data URL, so a picture that wasn't
    // found fails here.
    expect(html).not.toMatch(/<link|src="(?!data:)/)
  }
})

test('the sample deck has as many slides as asked for, each with words of its own', async () => {
  const { cwd, call, slides } = openDeck(null)
  const sample = writeSampleDeck(cwd, { deck: 'q3', slides: 20 })
  expect((await slides()).map(({ name }) => name)).toEqual(sample.slides.map(({ name }) => name))
  // 20 headings and 20 notes make 40 only if no text occurs twice.
  expect(new Set(sample.slides.flatMap(({ heading, notes }) => [heading, notes])).size).toBe(40)
  const { pictures } = await call('slides.frames', { names: ['01.html', '04.html'] })
  expect(pictures.map(({ src }) => src)).toEqual(['assets/dawn.svg', 'assets/hills.png'])
})
