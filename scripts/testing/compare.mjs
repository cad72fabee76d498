// Runs the comparisons of one built bench file. bench.mjs starts it.
import { pathToFileURL } from 'node:url'

/** @typedef {() => unknown} Task */

const rounds = 15
const defaultLimit = 5 * 60_000 // milliseconds for one comparison with all its rounds
const shortestSample = 5 // milliseconds; in shorter samples the clock and the garbage collector distort the result

/**
 * A task may return the milliseconds to count, if only a part of its time matters.
 * @param {Task} task @param {number} times
 */
async function timeOf(task, times) {
  let total = 0
  for (let i = 0; i < times; i++) {
    const start = performance.now()
    const own = await task()
    total += typeof own === 'number' ? own : performance.now() - start
  }
  return total
}

/** How often to repeat a task for one sample. Finding this out also warms the task up. @param {Task} task */
async function repeatsFor(task) {
  let times = 1
  while ((await timeOf(task, times)) < shortestSample) times *= 2
  return times
}

/** @param {number[]} values */
const median = (values) => values.sort((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN

/** @param {Task} run @param {Task} against */
async function ratio(run, against) {
  const repeats = { run: await repeatsFor(run), against: await repeatsFor(against) }
  const ratios = []
  // Alternate, so that other load on the machine slows both equally.
  for (let i = 0; i < rounds; i++) {
    const time = (await timeOf(run, repeats.run)) / repeats.run
    ratios.push(time / ((await timeOf(against, repeats.against)) / repeats.against))
  }
  return median(ratios)
}

/** @template T @param {Promise<T> | T} work @param {number} ms @returns {Promise<T>} */
function inTime(work, ms = defaultLimit) {
  /** @type {NodeJS.Timeout} */
  let timer
  const late = new Promise((_, reject) => {
    timer = setTimeout(() => reject(new Error(`no result within ${ms / 1000} s`)), ms)
  })
  return Promise.race([work, late]).finally(() => clearTimeout(timer))
}

/** @param {{ run: Task, against?: Task, unit?: string }} comparison */
const measure = async ({ run, against, unit = 'ms' }) =>
  against ? (await ratio(run, against)).toPrecision(3) : `${Math.round(Number(await run()))} ${unit}`

const { default: comparisons, close } = await inTime(import(pathToFileURL(String(process.argv[2])).href))
for (const [name, comparison] of Object.entries(comparisons)) {
  try {
    const figure = await inTime(measure(comparison), comparison.limitMs)
    console.log(`${name}: ${figure} (aim: under ${comparison.aim})`)
  } catch (error) {
    console.log(`${name}: failed (${error instanceof Error ? error.message : error})`)
    process.exitCode = 1
  }
}
await inTime(close?.())
process.exit()
