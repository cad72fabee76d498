// Answers of 20 KB that are slow to draw: how long one of them blocks the page.
import { inPage, showAnswer } from './headless-page'

export { close } from './headless-page'

const LENGTH = 20_000

/**
 * Rounding the count up and then cutting gives exactly `length` UTF-16 units, though the last part
 * may be incomplete. For `[a](b) `, 2858 repeats make 20,006 characters, which are cut to 20,000.
 */
const repeatToLength = (part: string, length = LENGTH) =>
  part.repeat(Math.ceil(length / part.length)).slice(0, length)
const repeatNumbered = (count: number, part: (n: number) => string) =>
  Array.from({ length: count }, (_, n) => part(n)).join('')

/**
 * Each key becomes part of a benchmark's name. The first text leaves 10 characters free, so that
 * its closing definition is not cut off and the references have something to point to.
 */
const TEXTS: Record<string, string> = {
  'references to one note': `${repeatToLength('[^a]', LENGTH - 10)}\n\n[^a]: b`,
  '900 notes': `${repeatNumbered(900, (n) => `[^${n}] `)}\n\n${repeatNumbered(900, (n) => `[^${n}]: a\n`)}`,
  'list items with code': repeatToLength('- ```\n  a\n  ```\n'),
  'blocks of code': repeatToLength('```\na\n```\n'),
  'one word in Arabic': repeatToLength('\u0628'),
  'letters with many accents': repeatToLength(`a${'\u0301'.repeat(20)} `),
  'lists within lists': repeatToLength(`${'- '.repeat(15)}a\n`),
  'quotes within quotes': repeatToLength(`${'> '.repeat(15)}a\n\n`),
  tables: repeatToLength('|a|\n|-|\n|b|\n\n'),
  'a table of 40 columns': `${repeatToLength('|a', 80)}|\n${repeatToLength('|-', 80)}|\n${repeatToLength(`${repeatToLength('|a', 80)}|\n`, LENGTH - 200)}`,
  'list items with tables': repeatToLength('- |a|\n  |-|\n  |b|\n'),
  links: repeatToLength('[a](b) '),
  'short paragraphs': repeatToLength('a\n\n'),
}

const QUIET_MS = 600

/** The longest time without a frame, from the arrival of an answer until nothing more is drawn. */
const longestBlockBy = (text: string) => async (): Promise<number> => {
  // The watcher must run before the answer arrives. The script ends in `0` instead of the promise,
  // so this call has nothing to wait for. Until the first change, `drawnAt` is infinite and the
  // frame loop goes on. After that, the loop ends once 600 ms pass without a change.
  await inPage(`globalThis.blocked = new Promise((resolve) => {
    let last = performance.now(), longest = 0, drawnAt = Number.POSITIVE_INFINITY
    const drawn = new MutationObserver(() => (drawnAt = performance.now()))
    drawn.observe(document.querySelector('main'), { childList: true, subtree: true })
    requestAnimationFrame(function frame() {
      const now = performance.now()
      longest = Math.max(longest, now - last)
      last = now
      if (now - drawnAt < ${QUIET_MS} || drawnAt > now) return requestAnimationFrame(frame)
      drawn.disconnect()
      resolve(longest)
    })
  }); 0`)
  const remove = showAnswer(text)
  const blocked = await inPage('blocked')
  remove()
  // Lets the removal of the answer be drawn, so that it does not count towards the next
  // measurement.
  await inPage(`new Promise((resolve) => setTimeout(resolve, ${QUIET_MS}))`)
  return blocked
}

// Loads the code that draws answers, before the first measurement.
await longestBlockBy('# 제목\n\n| a |\n|-|\n| b |\n\n```\na\n```')()

export default Object.fromEntries(
  Object.entries(TEXTS).map(([name, text]) => [
    `${name}: longest frame`,
    { aim: 100, run: longestBlockBy(text) },
  ]),
)
