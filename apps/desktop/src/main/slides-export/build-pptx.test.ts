/*
 * Checks the way from a page's raw answer to the finished presentation. `cleanBlocks` turns
 * untrusted values into text blocks, `wrapsOnItsOwn` decides whether a box may wrap, and
 * `buildPptx` writes the file, which the last test unzips to read its XML.
 */
import JSZip from 'jszip'
import { expect, test } from 'vitest'
import { buildPptx } from './build-pptx'
import { cleanBlocks, wrapsOnItsOwn } from './text-blocks'

const RUN = { text: '말', size: 18, color: 'ff0000' }
const BREAK = { br: true, size: 18, color: '000000' }
const BLOCK = { x: 100, y: 96, w: 500, h: 54, lineHeight: 27, runs: [RUN] }

const clean = (...blocks: unknown[]) => cleanBlocks(blocks, 1280, 720)

test('what a page answers is cleaned field by field', () => {
  // An object that merely looks like an array gives no blocks.
  expect(cleanBlocks({ length: 1 }, 1280, 720)).toEqual([])
  const dropped = [
    null,
    { x: -3000 },
    { w: Number.NaN },
    { runs: 'a' },
    { runs: [{ ...RUN, color: 'red' }, BREAK] },
  ]
  expect(clean(...dropped.map((fault) => fault && { ...BLOCK, ...fault }))).toEqual([])
  // One more than the limits of 300 blocks and 60 runs; the surplus is cut off.
  const many = clean(...Array(301).fill({ ...BLOCK, runs: Array(61).fill(RUN) }))
  expect([many.length, many[0]?.runs.length]).toEqual([300, 60])
  // The control character and the lone half of a surrogate pair go, while the complete emoji
  // stays.
  const odd = { ...RUN, text: 'a\u0007\ud83d😀', bold: 1, alpha: 2, font: '"A<b> 가"', letter: 999 }
  expect(clean({ ...BLOCK, align: 'start', lineHeight: 0, runs: [odd] })).toMatchObject([
    {
      align: 'left',
      lineHeight: null,
      runs: [{ text: 'a😀', bold: false, alpha: 1, font: 'Ab 가', letter: 0, color: 'FF0000' }],
    },
  ])
})

test('a box wraps only where the page broke a line by itself', () => {
  // With a line height of 27, two lines fill 54. A height of 81 holds three, one more than the
  // break explains. Without a line height, wrapping is assumed.
  const blocks = clean(...[54, 81].map((h) => ({ ...BLOCK, h, runs: [RUN, BREAK, RUN] })), {
    ...BLOCK,
    lineHeight: null,
  })
  expect(blocks.map(wrapsOnItsOwn)).toEqual([false, true, true])
})

test('text boxes stand where the words stood, in a file that keeps the rules of the format', async () => {
  const runs = [{ ...RUN, alpha: 0.25, letter: -0.5 }, { ...RUN, text: '<&>', bold: true }, BREAK, RUN]
  const blocks = clean(
    { ...BLOCK, align: 'center', runs },
    { ...BLOCK, align: 'right' },
    { ...BLOCK, w: 1150 },
  )
  const slide = {
    bytes: Buffer.from('picture'),
    width: 1280,
    height: 720,
    notes: '메\u0007모\n둘째 줄',
    blocks,
  }
  const zip = await JSZip.loadAsync(await buildPptx([slide, slide], 'q3'))
  const read = async (name: string) => (await zip.file(name)?.async('string')) ?? ''
  const emu = (px: number) => px * 9525

  expect(await read('ppt/presentation.xml')).toContain(`<p:sldSz cx="${emu(1280)}" cy="${emu(720)}"`)
  const notes = (await read('ppt/notesSlides/notesSlide2.xml')).split('</a:p>')
  expect(notes.slice(0, 2).map((line) => line.split('<a:t>')[1])).toEqual(
    ['메모', '둘째 줄'].map((line) => expect.stringMatching(`^${line}</a:t>`)),
  )
  const xml = await read('ppt/slides/slide1.xml')
  // The box grows by 8% of 500, to 540. Centred text moves left by half of the 40 (80),
  // right-aligned text by all of it (60).
  for (const x of [80, 60])
    expect(xml).toContain(`<a:off x="${emu(x)}" y="${emu(96)}"/><a:ext cx="${emu(540)}"`)
  expect(xml).toContain(`<a:ext cx="${emu(1180)}"`) // up to the slide's edge
  // Sizes are in hundredths of a point: 18 px are 13.5 pt, so 1350. The line height of 27 px is
  // 20.25 pt, rounded to 20.3.
  for (const part of [
    'sz="1350"',
    'spc="-40"',
    '<a:spcPts val="2030"/>',
    '<a:alpha val="25000"/>',
    '&lt;&amp;&gt;',
  ]) {
    expect(xml).toContain(part)
  }
  const paragraphs = xml.split('<a:p>').slice(1)
  // The break splits the first block into two centred paragraphs.
  expect(paragraphs.map((paragraph) => paragraph.match(/<a:pPr algn="\w+"/g))).toEqual(
    ['ctr', 'ctr', 'r', 'l'].map((align) => [`<a:pPr algn="${align}"`]),
  )
  // Four paragraphs, four properties: runs after the first must not repeat them.
  expect(xml.match(/<a:pPr/g)).toHaveLength(4)

  const parts = [...(await read('[Content_Types].xml')).matchAll(/PartName="\/([^"]+)"/g)].map(([, part]) =>
    String(part),
  )
  // Every part that the file lists must exist in it.
  expect(parts.filter((part) => !zip.file(part))).toEqual([])
  expect(parts).toContain('ppt/theme/theme2.xml')
  expect(await read('ppt/notesMasters/_rels/notesMaster1.xml.rels')).toContain('theme2.xml')
})
