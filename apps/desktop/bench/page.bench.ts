// What a call or an event between the page and the engine costs, in a headless browser.
import { setTimeout as pause } from 'node:timers/promises'
import type { EngineEvent } from '@pelmoria/contract'
import { engine, inPage, showAnswer, typeInPage, window } from './headless-page'

export { close } from './headless-page'

const CALLS = 200

/** Measured with the page's own clock: the time that this script needs to reach the page does not count. */
const timeOfEngineCalls = () =>
  inPage(`(async () => {
    const start = performance.now()
    for (let i = 0; i < ${CALLS}; i++) await pelmoria.call('approval.rules', {})
    return performance.now() - start
  })()`)

const protocolCalls = async () => {
  for (let i = 0; i < CALLS; i++) await inPage('0')
}

const SECONDS = 5
const EVENTS_A_SECOND = 300

/** Events as a busy agent sends them: mostly its current activity, now and then a message. */
const eventOf = (sessionKey: string, number: number): EngineEvent =>
  number % 30
    ? { type: 'turn.activity', sessionKey, text: `파일 읽기 · ${number}.ts` }
    : {
        type: 'message',
        sessionKey,
        message: {
          id: `${number}`,
          role: 'assistant',
          text: `${number}. **답**이에요. `.repeat(20),
          ts: number,
        },
      }

const longestFrameWhileTyping = async (): Promise<number> => {
  const { key } = await engine.call('zun.history', {})
  await inPage(`document.querySelector('#composer').focus(); globalThis.longest = 0; {
    let last = performance.now()
    requestAnimationFrame(function frame(now) {
      longest = Math.max(longest, now - last)
      last = now
      requestAnimationFrame(frame)
    })
  }`)
  const start = performance.now()
  for (let sent = 0; sent < SECONDS * EVENTS_A_SECOND; await pause(10)) {
    const due = ((performance.now() - start) / 1000) * EVENTS_A_SECOND
    for (; sent < due; sent++) window.send('engine:event', eventOf(key, sent))
    await typeInPage('글')
  }
  return inPage('longest')
}

let longAnswers = 0

/** The longest time without a frame, from the arrival of an answer until it has been revealed. */
const longestBlockByLongAnswer = async (): Promise<number> => {
  const id = `long ${++longAnswers}`
  const paragraph = (_: unknown, n: number) =>
    `${n}번째 문단은 **중요(필수)**는 \`코드\`와 [링크](https://example.com)를 담고, 읽는 데 3~5초가 걸려요.`
  const text = [...Array.from({ length: 500 }, paragraph), id].join('\n\n')
  await inPage(`globalThis.blocked = new Promise((resolve) => {
    let last = performance.now(), longest = 0, shownAt
    requestAnimationFrame(function frame() {
      const now = performance.now()
      longest = Math.max(longest, now - last)
      last = now
      const answer = [...document.querySelectorAll('.chat-markdown')].at(-1)
      if (answer?.childElementCount > 500 && answer.lastChild.textContent === '${id}') shownAt ??= now
      if (now - shownAt > 1000) resolve(longest)
      else requestAnimationFrame(frame)
    })
  }); 0`)
  showAnswer(text)
  return inPage('blocked')
}

/** The time from the arrival of a long table until at least `wanted` rows are in the page and the last has faded in. */
const timeToShowLongTable = async (wanted: number): Promise<number> => {
  const id = `long ${++longAnswers}`
  const row = (_: unknown, n: number) => `| ${n} | **항목** ${n} | \`src/${n}.ts\` | 3~5초 |`
  const rows = [
    '| 번호 | 이름 | 파일 | 시간 |',
    '|-|-|-|-|',
    ...Array.from({ length: 1000 }, row),
    `| ${id} |`,
  ]
  await inPage(`globalThis.shown = new Promise((resolve) => {
    const start = performance.now()
    requestAnimationFrame(function frame() {
      const { rows = [] } = [...document.querySelectorAll('.chat-markdown table')].at(-1) ?? {}
      const last = rows.length >= ${wanted} ? rows[rows.length - 1] : undefined
      if (last?.textContent === '${id}' && last.getAnimations().length === 0) {
        setTimeout(() => resolve(performance.now() - start))
      } else requestAnimationFrame(frame)
    })
  }); 0`)
  showAnswer(rows.join('\n'))
  return inPage('shown')
}

export default {
  'engine call of a page, against a bare protocol call': {
    aim: 1.5,
    run: timeOfEngineCalls,
    against: protocolCalls,
  },
  'longest frame when an answer of 500 paragraphs arrives': { aim: 200, run: longestBlockByLongAnswer },
  'longest frame while somebody types and an agent tells 300 things a second': {
    aim: 20,
    run: longestFrameWhileTyping,
  },
  'a table of 1,000 rows: those in sight are shown': { aim: 1000, run: () => timeToShowLongTable(30) },
  'a table of 1,000 rows: all are drawn': { aim: 1000, run: () => timeToShowLongTable(1002) },
}
