import { clamp } from '@pelmoria/contract'
import JSZip from 'jszip'
import PptxGenJS from 'pptxgenjs'
import type { DrawnSlide } from './draw-slides'
import { type TextBlock, type TextRun, wrapsOnItsOwn, xmlSafe } from './text-blocks'

const LAYOUT = 'PELMORIA'
const PX_PER_INCH = 96
const PT = 0.75
/** How much wider a text box is than its text, as a share of the width: other programs set text slightly wider. */
const SLACK = 0.08

const inches = (px: number) => px / PX_PER_INCH
const points = (px: number) => Math.round(px * PT * 10) / 10

const runOptions = ({
  size,
  bold,
  italic,
  underline,
  strike,
  color,
  alpha,
  font,
  letter,
  br,
}: TextRun): PptxGenJS.TextPropsOptions => ({
  fontSize: points(size),
  bold,
  italic,
  color,
  lang: 'ko-KR',
  ...(underline && { underline: { style: 'sng' } }),
  ...(strike && { strike: 'sngStrike' }),
  ...(alpha < 1 && { transparency: Math.round((1 - alpha) * 100) }),
  ...(font && { fontFace: font }),
  ...(letter !== 0 && { charSpacing: points(letter) }),
  ...(br && { breakLine: true }),
})

/** Widens the text box, since other programs set text slightly wider. The edge to which the text is aligned stays. */
const boxOptions = (block: TextBlock, slideWidth: number): PptxGenJS.TextPropsOptions => {
  const { x, y, w, h, align, lineHeight } = block
  const wrap = wrapsOnItsOwn(block)
  const after = slideWidth - x - w
  const freeSpace = { left: after, justify: after, center: 2 * Math.min(x, after), right: x }[align]
  // A box whose lines wrap must not extend beyond the slide.
  const extra = wrap ? clamp(freeSpace, 0, w * SLACK) : w * SLACK
  return {
    x: inches(x - { left: 0, justify: 0, center: extra / 2, right: extra }[align]),
    y: inches(y),
    w: inches(w + extra),
    h: inches(h),
    align,
    valign: 'top',
    margin: 0,
    fit: 'none',
    wrap,
    ...(lineHeight !== null && { lineSpacing: points(lineHeight) }),
  }
}

/** Each slide is a picture with its text blocks as editable boxes on top. */
export async function buildPptx(slides: readonly DrawnSlide[], title: string): Promise<Uint8Array> {
  const [first] = slides
  if (!first) throw new Error('a presentation needs a slide')
  const deck = new PptxGenJS()
  deck.defineLayout({ name: LAYOUT, width: inches(first.width), height: inches(first.height) })
  Object.assign(deck, { layout: LAYOUT, title, subject: '', author: '', company: '' })
  for (const { bytes, width, blocks, notes } of slides) {
    const slide = deck.addSlide()
    const data = `image/png;base64,${Buffer.from(bytes).toString('base64')}`
    slide.addImage({ data, x: 0, y: 0, w: '100%', h: '100%' })
    for (const block of blocks) {
      const runs = block.runs.map((run) => ({ text: run.br ? '' : run.text, options: runOptions(run) }))
      slide.addText(runs, boxOptions(block, width))
    }
    if (xmlSafe(notes)) slide.addNotes(xmlSafe(notes))
  }
  return repairPptx((await deck.write({ outputType: 'nodebuffer' })) as Buffer)
}

const PARAGRAPH = /(?<=<a:p>).*?(?=<\/a:p>)/gs
const PARAGRAPH_PROPERTIES = /<a:pPr[^>]*\/>|<a:pPr.*?<\/a:pPr>/gs
const WORDS = /(?<=<a:t>)[^<]+/g
const NEXT_PARAGRAPH = '</a:t></a:r></a:p><a:p><a:r><a:rPr lang="ko-KR"/><a:t>'

/**
 * Fixes the library's files. They break three rules of the format, so PowerPoint would offer to "repair" them. Also,
 * notes are written as one paragraph, in which a line feed shows as a space.
 */
async function repairPptx(written: Buffer): Promise<Uint8Array> {
  const zip = await JSZip.loadAsync(written)
  const read = async (name: string) => (await zip.file(name)?.async('string')) ?? ''
  const write = (name: string, xml: string) => zip.file(name, xml, { compression: 'DEFLATE' })
  const rewrite = async (name: string, change: (xml: string) => string) =>
    write(name, change(await read(name)))

  // A paragraph may have its properties only once, before its first run.
  for (const { name } of zip.file(/^ppt\/slides\/[^/]+\.xml$/)) {
    await rewrite(name, (xml) =>
      xml.replace(PARAGRAPH, (paragraph) =>
        paragraph.replace(PARAGRAPH_PROPERTIES, (properties, at) => (at === 0 ? properties : '')),
      ),
    )
  }

  for (const { name } of zip.file(/^ppt\/notesSlides\/[^/]+\.xml$/)) {
    await rewrite(name, (xml) => xml.replace(WORDS, (words) => words.split(/\r?\n/).join(NEXT_PARAGRAPH)))
  }

  // The notes master needs a theme of its own.
  write('ppt/theme/theme2.xml', await read('ppt/theme/theme1.xml'))
  await rewrite('ppt/notesMasters/_rels/notesMaster1.xml.rels', (xml) =>
    xml.replace('theme1.xml', 'theme2.xml'),
  )

  // List only parts that exist, and add the second theme.
  await rewrite('[Content_Types].xml', (xml) =>
    xml.replace(/<Override PartName="\/([^"]+)"[^>]*>/g, (entry, part: string) => {
      if (part === 'ppt/theme/theme1.xml') return entry + entry.replace('theme1', 'theme2')
      return zip.file(part) ? entry : ''
    }),
  )
  return zip.generateAsync({ type: 'uint8array' })
}
