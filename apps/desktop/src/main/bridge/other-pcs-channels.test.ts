/*
 * Opens two windows and registers the channels for the first, so the second stands for a page
 * without access. The tests check the replies that a page gets for answers, refusals, bad
 * arguments and a missing service.
 */
import { RemoteCallError } from '@pelmoria/contract'
import type { OtherPcs } from '@pelmoria/relay'
import { expect, test, vi } from 'vitest'
import { RecordingPlatform } from '../../../test/support/recording-platform'
import { registerOtherPcsIpc } from './other-pcs-channels'

const windowsWith = async (pcs?: Partial<OtherPcs>) => {
  const ipc = new RecordingPlatform('')
  const options = { page: '', title: '', width: 1, height: 1, background: '' }
  const [main, panel] = [await ipc.openWindow(options), await ipc.openWindow(options)]
  registerOtherPcsIpc({ ipc, pcs: pcs as OtherPcs | undefined, win: () => main })
  return { main, panel }
}

test('only the main window reaches another PC, and failures keep their code', async () => {
  // The first call succeeds and all later ones fail, so the order of the requests below matters.
  const call = vi
    .fn()
    .mockResolvedValueOnce('answer')
    .mockRejectedValue(new RemoteCallError('안 돼요', 'pc_only'))
  const { main, panel } = await windowsWith({ call })
  expect(await panel.ask('otherPcs:call', 'pc', 'pcs.me')).toEqual({ error: 'unauthorized' })
  // The long values are one character over their limits of 200 and 100.
  for (const args of [
    ['', 'pcs.me'],
    ['p'.repeat(201), 'pcs.me'],
    ['pc', 'm'.repeat(101)],
    [7, 'pcs.me'],
  ])
    expect(await main.ask('otherPcs:call', ...args)).toEqual({ error: 'bad_argument' })
  expect(await main.ask('otherPcs:call', 'pc', 'pcs.me')).toEqual({ result: 'answer' })
  // One recorded call shows that the refused and malformed requests never reached the service.
  // Omitted params arrive as an empty object.
  expect(call.mock.calls).toEqual([['pc', 'pcs.me', {}]])
  expect(await main.ask('otherPcs:call', 'pc', 'vault.list')).toEqual({ error: '안 돼요', code: 'pc_only' })
})

test('without a cloud nobody is signed in', async () => {
  const { main } = await windowsWith()
  expect(await main.ask('otherPcs:list')).toEqual({ error: 'signed_out' })
})
