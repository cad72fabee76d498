// The largest graph that the engine accepts, in a panel window of the built pages: panning it, and typing beside it.
import { setTimeout as pause } from 'node:timers/promises'
import type { FlowGraph, FlowRun } from '@pelmoria/contract'
import { openPanelPage } from '../test/support/panel-page'

/**
 * 120 nodes in 12 columns make 10 rows. Node 13 stands in the second column of the second row, at
 * x 230 and y 110.
 */
const NODES = 120
const EDGES = 400
const COLUMNS = 12

const ids = Array.from({ length: NODES }, (_, n) => `n${n}`)
const graph: FlowGraph = {
  nodes: ids.map((id, n) => ({
    id,
    kind: 'prompt',
    where: 'local',
    params: { text: `${n}번째 장면` },
    pos: { x: (n % COLUMNS) * 230, y: Math.floor(n / COLUMNS) * 110 },
  })),
  edges: Array.from({ length: EDGES }, (_, n) => {
    // Leaves out the last 12 nodes as sources, so `from` is at most 107 and `to` at most 119, the
    // last node. Each edge leads to a higher number, so the graph has no cycles. For example, edge
    // 130 starts at 22 and ends at 22 + 1 + 10 = 33.
    const from = n % (NODES - COLUMNS)
    const to = from + 1 + ((n * 7) % COLUMNS)
    return { from: `n${from}`, to: `n${to}`, port: `layer${1 + (n % 8)}`, type: 'image' }
  }),
}
/**
 * Every ninth node, from n0 to n117, is still running: 14 in all. The other 106 are done.
 */
const run: FlowRun = {
  id: 'r',
  graph: 'large',
  status: 'running',
  startedAt: 0,
  endedAt: null,
  estimateUsd: 0,
  costUsd: 0,
  by: 'ai',
  nodes: Object.fromEntries(ids.map((id, n) => [id, { state: n % 9 ? 'done' : 'running', costUsd: 0 }])),
}

const list = { dir: '', graphs: [{ name: 'large', graph, updatedAt: 1 }], runs: [run], results: [] }
/**
 * JSON is also a valid script expression, so the list can be pasted in. The parentheses make the
 * arrow function return the object instead of reading its brace as a function body.
 */
const page = await openPanelPage('image', `{ 'image.list': () => (${JSON.stringify(list)}) }`)
await page.getByRole('button', { name: /· n0/ }).first().waitFor()

/** Drags the graph in a loop, one step in each frame. */
const LONGEST_PANNING_FRAME = `new Promise((resolve) => {
  const pane = document.querySelector('.react-flow__pane')
  const { x, y, width, height } = pane.getBoundingClientRect()
  const mouse = (type, angle, target) => target.dispatchEvent(new MouseEvent(type, {
    bubbles: true, cancelable: true, view: window, button: 0, buttons: 1,
    clientX: x + width / 2 + 300 * Math.cos(angle), clientY: y + height / 2 + 120 * Math.sin(angle),
  }))
  let count = 0, last, longest = 0
  mouse('mousedown', 0, pane)
  requestAnimationFrame(function frame(now) {
    longest = Math.max(longest, now - (last ?? now))
    last = now
    mouse('mousemove', count++ / 20, window)
    if (count < 250) return requestAnimationFrame(frame)
    mouse('mouseup', count / 20, window)
    resolve(longest)
  })
})`

const measurePanning = (zoomSteps: number) => async () => {
  // Fitting the whole graph first gives each measurement the same starting zoom, whatever the one
  // before has left. The pause lets the view settle before frames are timed.
  await page.getByRole('button', { name: '전체 보기' }).click()
  for (let step = 0; step < zoomSteps; step++) await page.getByRole('button', { name: '확대' }).click()
  await pause(1000)
  // Takes the best of several rounds, since other programs may disturb one.
  const rounds: number[] = []
  // A round takes 250 frames, about two turns of the circle, since the angle grows by 1/20 in
  // each. The rounds run one after another, so they do not slow each other down.
  for (let round = 0; round < 3; round++) rounds.push(await page.evaluate<number>(LONGEST_PANNING_FRAME))
  return Math.min(...rounds)
}

/** The median time from a key press until the page can handle the next one. */
const measureTyping = async () => {
  await page.getByRole('button', { name: /· n0/ }).first().press('Enter')
  await page.getByRole('textbox', { name: '프롬프트' }).focus()
  // Installed after the Enter press above, so that only the letters are counted. The listener runs
  // in the capture phase at the window, before handlers further down. Its timeout can fire only
  // when the page has finished their synchronous work, so the difference is the time that the key
  // kept the page busy.
  await page.evaluate(`{
    globalThis.waits = []
    addEventListener('keydown', () => {
      const start = performance.now()
      setTimeout(() => waits.push(performance.now() - start))
    }, true)
  }`)
  for (let key = 0; key < 30; key++) {
    await page.keyboard.press('a')
    await pause(50)
  }
  const waits = await page.evaluate<number[]>('waits')
  // The comparison function is needed because `sort` otherwise orders numbers as text, with 10
  // before 9. Of 30 sorted values, index 15 is the upper of the two in the middle.
  return waits.sort((a, b) => a - b)[15]
}

export default {
  'the longest frame while a whole graph of 120 nodes is panned during its run': {
    aim: 50,
    run: measurePanning(0),
  },
  'the same seen from near': { aim: 50, run: measurePanning(8) },
  'a letter typed into one of its nodes': { aim: 50, run: measureTyping },
}

export const close = () => page.context().browser()?.close()
