import { cpSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { createRequire } from 'node:module'
import path from 'node:path'
import { ASSETS_DIR, DECK_FILE, DEFAULT_DECK_SIZE, SLIDES_DIR } from '@pelmoria/contract'
import { samplePicture } from './sample-picture'

/** The folder of the slides skill's example deck. Found by package name, since the demo runs as a bundle. */
export const exampleDeckDir = (): string =>
  path.join(
    path.dirname(createRequire(import.meta.url).resolve('@pelmoria/stand-ins/slides')),
    '../../../../plugins/pelmoria/skills/slidepelmoria/example',
  )

interface SampleSlide {
  name: string
  /** The text of the slide's `h1` or `h2`. */
  heading: string
  notes: string
  /** The number of build steps. */
  steps: number
}

export interface SampleDeck {
  deck: string
  title: string
  dir: string
  slides: SampleSlide[]
}

const HEADING = /(?<=<h[12]>)[^<]+/
const NOTES = /(?<=<aside data-notes>)[^<]+/

const describeSlide = (name: string, html: string): SampleSlide => ({
  name,
  heading: HEADING.exec(html)?.[0] ?? '',
  notes: NOTES.exec(html)?.[0] ?? '',
  steps: Math.max(0, ...[...html.matchAll(/data-step="(\d+)"/g)].map(([, step]) => Number(step))),
})

/**
 * Writes a finished Korean deck, with a theme and three layouts, into the project folder `cwd`. Its six slides:
 * 1. the cover, with an SVG picture; 2. three figures in two build steps; 3. a chart, into which a figure morphs;
 * 4. a quotation with a PNG picture, transition "slide"; 5. a plan in three steps, "slide" too; 6. the close.
 * A longer deck repeats them, with the slide's number in each heading and note.
 */
export const writeSampleDeck = (
  cwd: string,
  { deck = 'q3-report', title = '새벽장 3분기 보고', slides: count = 6 } = {},
): SampleDeck => {
  const example = exampleDeckDir()
  const dir = path.join(cwd, SLIDES_DIR, deck)
  const originals = readdirSync(example)
    .filter((name) => name.endsWith('.html'))
    .sort()
    .map((name) => path.join(example, name))
  cpSync(example, dir, { recursive: true, filter: (file) => !originals.includes(file) })
  writeFileSync(path.join(dir, DECK_FILE), JSON.stringify({ title, size: DEFAULT_DECK_SIZE }))
  writeFileSync(path.join(dir, ASSETS_DIR, 'hills.png'), samplePicture())

  const pages = originals.map((file, index) => {
    const html = readFileSync(file, 'utf8')
    return index === 0 ? html : html.replace('dawn.svg', 'hills.png')
  })
  const slides = Array.from({ length: count }, (_, index) => {
    const name = `${String(index + 1).padStart(Math.max(2, String(count).length), '0')}.html`
    const numbered = (text: string) => (index < pages.length ? text : `${text} (${index + 1})`)
    const html = (pages[index % pages.length] ?? '').replace(HEADING, numbered).replace(NOTES, numbered)
    writeFileSync(path.join(dir, name), html)
    return describeSlide(name, html)
  })
  return { deck, title, dir, slides }
}
