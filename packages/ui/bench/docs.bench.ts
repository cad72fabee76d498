import { markdown } from '../src/docs/save/blocks'
import { keepUntouched } from '../src/docs/save/keep-untouched'

const SENTENCE =
  '봄 행사에서는 **딸기 크림빵**을 하루 40개만 굽고, 남으면 [가게](https://shop.example) 앞에서 나눠요. '

/** The list and the table are not in the editor's own Markdown style, so each must be normalised. */
const section = (n: number) =>
  `## ${n}주\n\n${n} ${SENTENCE.repeat(3)}\n\n* 시식회 ${n}\n* 포스터\n\n${SENTENCE.repeat(2)}${n}\n\n` +
  `| 항목 | 금액 |\n|------|------|\n| 재료 | ${n} |\n\n`

const sections = Math.floor((1024 * 1024) / new TextEncoder().encode(section(1000)).length)
const source = Array.from({ length: sections }, (_, n) => section(n)).join('')
const opened = Array.from({ length: sections }, (_, n) => markdown.processSync(section(n))).join('\n')
const edited = opened.replace('\n700 봄', '\n700 여름')

const timeOf = async (task: () => unknown): Promise<number> => {
  const start = performance.now()
  await task()
  return performance.now() - start
}

// Each case runs once: a single parse takes seconds, so the usual repetitions would take many minutes.
export default {
  'saving one change in a 1 MiB document, against parsing it three times': {
    aim: 200,
    unit: '%',
    run: async () => {
      const parsing = 3 * (await timeOf(() => markdown.parse(source)))
      return (100 * (await timeOf(() => keepUntouched(source, opened, edited)))) / parsing
    },
  },
  'the longest wait of a key during that save': {
    aim: 50,
    run: async () => {
      let [last, longest] = [performance.now(), 0]
      const tick = () => {
        longest = Math.max(longest, performance.now() - last)
        last = performance.now()
      }
      const timer = setInterval(tick, 1)
      await keepUntouched(source, opened, edited)
      clearInterval(timer)
      tick()
      return longest
    },
  },
}
