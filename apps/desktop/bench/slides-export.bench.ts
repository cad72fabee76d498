// Time of an export relative to the bare browser, which draws the same pages and waits as long for each.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { readDeckPages, type SlideFormat } from '@pelmoria/contract'
import { createEngine } from '@pelmoria/engine'
import { writeSampleDeck } from '@pelmoria/stand-ins/slides'
import { chromium } from 'playwright-core'
import { findBrowser } from '../../../scripts/find-browser.mjs'
import { SETTLE_MS } from '../src/main/slides-export/draw-slides'
import { exportDeck } from '../src/main/slides-export/export-deck'
import { exportPlatform } from '../test/support/export-platform'

/**
 * Exports a deck of 20 slides as PDF or PPTX and relates the time to that of a plain browser,
 * which loads the same HTML one slide after another. The engine is created in this script and
 * finds the deck in a temporary folder. A result of 100 means that the export takes just as long
 * as the browser alone.
 */
const SIZE = { width: 1920, height: 1080 }

const folder = mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-'))
const client = createEngine({ dataDir: folder, pcId: 'pc', deps: { zunDir: path.join(folder, 'assistant') } })
const { deck, slides: written } = writeSampleDeck(path.join(folder, 'assistant'), { slides: 20 })
const readPages = () =>
  readDeckPages({ client, sessionKey: 'zun:pc', deck, names: written.map(({ name }) => name) })

const timeOf = async (work: () => Promise<void>) => {
  const start = performance.now()
  await work()
  return performance.now() - start
}

/** Measures one round of each only, since a round takes half a minute. */
const percentOfBareBrowser = async (format: SlideFormat) => {
  // Read before the clock starts: the bare browser gets finished HTML, whereas the export below
  // reads the deck within its own time.
  const pages = (await readPages()).map(({ html }) => html)
  const bare = await timeOf(async () => {
    const browser = await chromium.launch({ executablePath: findBrowser(), chromiumSandbox: false })
    const page = await browser.newPage({ viewport: SIZE })
    for (const html of pages) {
      await page.setContent(html)
      await pause(SETTLE_MS)
      // page.pdf takes its paper size from width and height, not from the viewport, and leaves out
      // backgrounds unless told to print them.
      await (format === 'pdf' ? page.pdf({ ...SIZE, printBackground: true }) : page.screenshot())
    }
    await browser.close()
  })
  const file = path.join(folder, format)
  const ours = await timeOf(async () =>
    exportDeck(exportPlatform(), { slides: await readPages(), format, title: deck, file }),
  )
  // 26 s against 20 s gives 130, exactly the aim.
  return (100 * ours) / bare
}

export default Object.fromEntries(
  (['pdf', 'pptx'] as const).map((format) => [
    `20 slides as ${format} against the bare browser with the same waits`,
    { aim: 130, unit: '%', run: () => percentOfBareBrowser(format) },
  ]),
)

export const close = async () => {
  // The engine stops first because its data lies in the folder that is removed next.
  await client.stop()
  rmSync(folder, { recursive: true, force: true })
}
