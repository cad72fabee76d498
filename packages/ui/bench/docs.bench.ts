import { markdown } from '../src/docs/save/blocks'
import { keepUntouched } from '../src/docs/save/keep-untouched'

const SENTENCE =
  '봄 행사에서는 **딸기 크림빵**을 하루 40개만 굽고, 남으면 [가게](https://shop.example) 앞에서 나눠요. '

/** The list and the table are not in the editor's style, so each has to be normalised. */
const section = (n: number) =>
  `## ${n}주\n\n${n} ${SENTENCE.repeat(3)}\n\n* 시식회 ${n}\n* 포스터\n\n${SENTENCE.repeat(2)}${n}\n\n` +
  `| 항목 | 금액 |\n|------|------|\n| 재료 | ${n} |\n\n`

const sections = Math.floor((1024 * 1024) / new TextEncoder().encode(section(1000)).length)
const source = Array.from({ length: sections }, (_, n) => section(n)).join('')
const opened = String(markdown.processSync(source))
const edited = opened.replace('\n700 봄', '\n700 여름')

const timeOf = (task: () => unknown): number => {
  const start = performance.now()
  task()
  return performance.now() - start
}

export default {
  // Timed once each: one parse takes seconds, so the usual rounds would take many minutes.
  'saving one change in a 1 MiB document, against parsing it three times': {
    aim: 200,
    unit: '%',
    run: () => {
      const parsing = timeOf(() => [source, opened, edited].map((text) => markdown.parse(text)))
      return (100 * timeOf(() => keepUntouched(source, opened, edited))) / parsing
    },
  },
}
