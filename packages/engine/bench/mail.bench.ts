import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { startGoogle } from '@pelmoria/stand-ins/google'
import { createEngine } from '../src/assembly/create-engine'
import { testSealer } from '../testing/test-sealer'

const MAILS = 30
/**
 * The aim follows from this: 7 round trips of 50 ms with a fifth on top make 420 ms.
 */
const ROUND_TRIP_MS = 50

const root = mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-'))
process.on('exit', () => rmSync(root, { recursive: true, force: true }))

const google = await startGoogle()
const engine = createEngine({
  dataDir: path.join(root, 'data'),
  pcId: 'pc',
  deps: { ...google.deps, zunDir: path.join(root, 'assistant'), vault: { sealer: testSealer() } },
})
export const close = () => Promise.all([engine.stop(), google.close()])

await engine.call('google.add', { label: '개인' })
for (let n = 0; n < MAILS; n++)
  google.mailbox().addMail({ from: '김민준 <a@example.com>', subject: `주문 ${n}`, text: '소금빵' })
// Set only now, so that adding the account is not slowed down.
google.traffic.latency = ROUND_TRIP_MS

/** The median of five runs. */
const inboxPage = async () => {
  const times: number[] = []
  for (let run = 0; run < 5; run++) {
    const begin = performance.now()
    const { items } = await engine.call('mailbox.list', { box: 'inbox' })
    // A page with mails missing would look faster than it is, so it counts as a failure.
    if (items.length !== MAILS) throw new Error(`${items.length} mails were listed`)
    times.push(performance.now() - begin)
  }
  // The sort needs a comparison function, since numbers are otherwise ordered as text. Index 2 is
  // the middle of five.
  return times.sort((a, b) => a - b)[2] ?? Number.NaN
}

export default {
  // One round trip for the list, and six for the mails, five at a time.
  [`an inbox page of ${MAILS} mails, ${ROUND_TRIP_MS} ms away`]: {
    aim: 7 * ROUND_TRIP_MS * 1.2,
    run: inboxPage,
  },
}
