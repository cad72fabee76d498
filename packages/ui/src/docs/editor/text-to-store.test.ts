import { type Node, Schema } from '@milkdown/prose/model'
import { expect, test } from 'vitest'
import { normal } from '../save/blocks'
import { keepUntouched } from '../save/keep-untouched'
import { textToStore } from './text-to-store'

/** A simple replacement for the editor's blocks: each holds its Markdown. */
const schema = new Schema({
  nodes: {
    doc: { content: 'all*' },
    block: { content: 'text*', group: 'all' },
    bullet_list: { content: 'text*', group: 'all' },
    text: {},
  },
})
const blockOf = (text: string) =>
  schema.node(/^(- |1)/.test(text) ? 'bullet_list' : 'block', null, text ? schema.text(text) : [])
const docOf = (blocks: readonly Node[]) => schema.node('doc', null, blocks)
const write = (doc: Node) => doc.children.map(({ textContent }) => `${textContent}\n`).join('\n')

const FORMS = [
  '# 제목 N',
  '제목 N\n---',
  '글 __굵게__ N',
  '* 하나 N\n* 둘',
  '1) 하나 N',
  '~~~js\nN\n~~~',
  '| a | b |\n|---|---|\n| N |  |',
  '***',
  '> 인용 N',
]

let seed = 1
const randomBelow = (n: number) => {
  seed = (seed * 48_271) % 2_147_483_647
  return seed % n
}
const randomBlock = (n: number) => String(FORMS[randomBelow(FORMS.length)]).replaceAll('N', String(n))

/** A document that was parsed in pieces of three blocks. */
const open = (sources: string[], gap = '\n\n\n') => {
  let offset = 0
  const cuts = [{ blocks: 0, offset }]
  for (const [at, source] of sources.entries()) {
    offset += source.length + gap.length
    if (at % 3 === 2) cuts.push({ blocks: at + 1, offset })
  }
  return {
    source: sources.join(gap) + gap,
    document: docOf(sources.map((one) => blockOf(normal(one)))),
    cuts,
  }
}

test('what is stored does not depend on how much of the document is compared', async () => {
  for (let round = 0; round < 300; round++) {
    const { source, ...opened } = open(Array.from({ length: 12 }, (_, n) => randomBlock(n)))
    const blocks = [...opened.document.children]
    blocks.splice(
      randomBelow(13),
      randomBelow(3),
      ...Array.from({ length: randomBelow(3) }, () => blockOf(normal(randomBlock(99)))),
    )
    const edited = docOf(blocks)
    const whole = await keepUntouched(source, write(opened.document), write(edited))
    expect(await textToStore(source, opened, edited, write)).toBe(whole)
  }
})

test('one changed word in a long document has only the text around it written', async () => {
  const { source, ...opened } = open(Array.from({ length: 3000 }, (_, n) => `글 __${n}__`))
  const blocks = [...opened.document.children]
  blocks[1500] = blockOf('새 글')
  let written = 0
  const stored = await textToStore(source, opened, docOf(blocks), (doc) => {
    written += doc.childCount
    return write(doc)
  })
  expect(stored).toBe(source.replace('글 __1500__', '새 글'))
  expect(written).toBeLessThan(20)
})

test.each([
  [
    'a definition that loses its place goes to the end',
    ['a', 'b', 'c', 'd\n\n[s]: /s', 'e', 'f', 'g'],
    3,
    'a\n\nb\n\nc\n\ne\n\nf\n\ng\n\n[s]: /s\n',
  ],
])('%s', async (_, sources, removed, stored) => {
  const { source, cuts } = open(sources, '\n\n')
  const blocks = sources.map((one) => blockOf(one.replace(/\n\n.*/, '')))
  const edited = docOf(blocks.filter((_, at) => at !== removed))
  expect(await textToStore(source, { document: docOf(blocks), cuts }, edited, write)).toBe(stored)
})
