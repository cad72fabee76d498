/*
 * Tests the download gate by scripting the answers to its question. The harness builds one gate
 * per test and records saved paths and cancellations in a single list, so each assertion on it
 * checks names and order together. An answer of 1 allows one file, 2 allows the whole site, and 0,
 * also used once the list runs out, refuses.
 */
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { ScriptedPage } from '../../../test/support/scripted-view'
import type { Download, PageHandle } from '../platform'
import { downloadGate, freePath } from './download-gate'

const SHOP = 'https://shop.example'

const gateAnswering = (...answers: number[]) => {
  const keys = new Map<PageHandle, string>()
  const ask = vi.fn(async (_name: string, _site: string | null) => answers.shift() ?? 0)
  const exists = (file: string) => path.basename(file) === 'report.pdf'
  const gate = downloadGate({
    ask,
    conversationOf: (page) => keys.get(page) ?? null,
    dir: () => 'downloads',
    exists,
  })
  const outcomes: string[] = []
  const download = ({
    key = 'a',
    address = `${SHOP}/cart`,
    ...own
  }: Partial<Download & { key: string; address: string }> = {}) => {
    const page = Object.assign(new ScriptedPage(), { address })
    keys.set(page, key)
    const saveAs = async (file: string) => {
      outcomes.push(path.relative('downloads', file))
      // The save stays open for one turn of the event loop, so a parallel download picks its name
      // while this one is still reserved.
      await new Promise(setImmediate)
    }
    return gate({
      page,
      origin: SHOP,
      name: 'a.txt',
      saveAs,
      cancel: () => outcomes.push('cancelled'),
      ...own,
    })
  }
  return { download, outcomes, sitesOffered: () => ask.mock.calls.map(([, site]) => site) }
}

test('"all" holds for one site in one conversation, also for files that wait behind the question', async () => {
  // The first 2 covers both parallel files, 0 refuses conversation b, the next 2 counts as a
  // refusal because no site was offered, and 1 allows the file that has no page.
  const { download, outcomes, sitesOffered } = gateAnswering(2, 0, 2, 1)
  await Promise.all([download({ name: 'report.pdf' }), download({ name: 'report.pdf' })])
  await download({ key: 'b' })
  await download({ address: 'https://moved.example' })
  await download({ page: null, name: '../CON.txt' })
  expect(sitesOffered()).toEqual([SHOP, SHOP, null, null])
  expect(outcomes).toEqual(['report (1).pdf', 'report (2).pdf', 'cancelled', 'cancelled', '_CON.txt'])
})

test('a file that cannot be saved is a failure, and its name is free again', async () => {
  const { download, outcomes } = gateAnswering(1, 1)
  await expect(download({ saveAs: () => Promise.reject(new Error('full')) })).rejects.toThrow('full')
  await download()
  expect(outcomes).toEqual(['cancelled', 'a.txt'])
})

test('numbers go before the last extension, up to 999', () => {
  const free = (name: string) => path.basename(freePath('in', name, (file) => !file.includes('(999)')))
  // `path.parse` sees no extension in ".env", so its number goes at the end.
  expect(['a.tar.gz', '.env', 'a'].map(free)).toEqual(['a.tar (999).gz', '.env (999)', 'a (999)'])
  expect(() => freePath('in', 'a', () => true)).toThrow('taken')
})
