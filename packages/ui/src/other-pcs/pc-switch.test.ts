import {
  type EngineEvent,
  type OtherPc,
  type OtherPcsEvent,
  type PairStart,
  SIGNED_OUT,
} from '@pelmoria/contract'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { OtherPcsApi } from './api'
import { PcSwitch, REFRESH_MS } from './pc-switch'
import { PCS } from './texts'

const pc = (id: string, more?: Partial<OtherPc>) =>
  ({
    id,
    name: id,
    remote_enabled: true,
    last_seen_at: new Date().toISOString(),
    paired: true,
    ...more,
  }) as OtherPc

const settled = () => vi.advanceTimersByTimeAsync(0)

/** This PC is "a", and "b" is the other one. */
const started = async () => {
  vi.useFakeTimers()
  const tell = { shell: (_: OtherPcsEvent) => {}, engine: (_: EngineEvent) => {} }
  const api = {
    list: vi.fn<OtherPcsApi['list']>(async () => ({ selfId: 'a', pcs: [pc('a'), pc('b')] })),
    pair: vi.fn<OtherPcsApi['pair']>(async () => ({ kind: 'requested', code: '042917' })),
    connect: vi.fn<OtherPcsApi['connect']>(async () => 'connecting'),
    cancelPair: vi.fn(async () => {}),
    unpair: vi.fn(async () => {}),
    call: vi.fn(),
    onEvent: (listener: typeof tell.shell) => {
      tell.shell = listener
      return () => {}
    },
  }
  const pcs = new PcSwitch(api)
  const stop = pcs.start({
    onEvent: (listener) => {
      tell.engine = listener
      return () => {}
    },
  })
  onTestFinished(() => {
    stop()
    vi.useRealTimers()
  })
  await settled()
  const pick = async (more?: Partial<OtherPc>) => {
    const row = pc('b', more)
    pcs.pick({ pc: row, paired: row.paired })
    await settled()
  }
  return { pcs, api, tell, pick }
}

test.each([
  [{ remote_enabled: false, last_seen_at: null }, PCS.turnOnRemote('b')],
  [{ last_seen_at: null }, PCS.pcIsOff('b')],
])('an unpaired PC with %o is not asked, and a note says why', async (row, note) => {
  const { pcs, api, pick } = await started()
  await pick({ paired: false, ...row })
  expect(pcs.state).toMatchObject({ note, shown: undefined, sheet: undefined })
  expect(api.pair).not.toHaveBeenCalled()
})

test('a refused pairing ends with its text, and the next one opens the PC', async () => {
  const { pcs, tell, pick } = await started()
  await pick({ paired: false })
  tell.shell({ type: 'paired', pcId: 'c', result: { kind: 'paired' } })
  expect(pcs.state.sheet).toMatchObject({ phase: 'waiting', code: '042917' })
  tell.shell({ type: 'paired', pcId: 'b', result: { kind: 'denied' } })
  expect(pcs.state.sheet).toMatchObject({ phase: 'result', text: PCS.denied })

  await pcs.pair(pc('b'))
  tell.shell({ type: 'paired', pcId: 'b', result: { kind: 'paired' } })
  await settled()
  expect(pcs.state).toMatchObject({ sheet: undefined, shown: 'b', states: { b: 'connecting' } })
})

test('what is answered after a cancel neither opens the dialog nor the PC', async () => {
  const { pcs, api, tell, pick } = await started()
  let answer = (_: PairStart) => {}
  api.pair.mockReturnValue(new Promise((resolve) => (answer = resolve)))
  await pick({ paired: false })
  pcs.cancelPair()
  answer({ kind: 'requested', code: '042917' })
  await settled()
  tell.shell({ type: 'paired', pcId: 'b', result: { kind: 'paired' } })
  expect(pcs.state).toMatchObject({ sheet: undefined, shown: undefined })
  expect(api.cancelPair).toHaveBeenCalledWith('b')
})

test('the PC that was opened while another one was being unpaired stays on screen', async () => {
  const { pcs, api, pick } = await started()
  api.list.mockResolvedValue({ selfId: 'a', pcs: [pc('a'), pc('b'), pc('c')] })
  await pick()
  const unpaired = pcs.unpair('b')
  await pick({ id: 'c' })
  await unpaired
  expect(pcs.state).toMatchObject({ shown: 'c', openedIds: ['c'] })
})

test('a PC that cannot be connected leaves this one on screen, with a note', async () => {
  const { pcs, api, pick } = await started()
  api.connect.mockRejectedValue(new Error('PC에 연결하지 않았어요'))
  await pick()
  expect(pcs.state).toMatchObject({ shown: undefined, note: PCS.failed })

  let fail = () => {}
  api.connect.mockReturnValue(new Promise((_, reject) => (fail = () => reject(new Error('timeout')))))
  await pick()
  pcs.showThisPc()
  fail()
  await settled()
  expect(pcs.state.note).toBeUndefined()
})

test.each<[string, OtherPcsApi['list'], string | undefined]>([
  ['offline', () => Promise.reject(new Error('fetch failed')), 'b'],
  ['signed out', () => Promise.reject(new Error('signed_out')), undefined],
  ['no longer listed', async () => ({ selfId: 'a', pcs: [pc('a'), pc('c')] }), undefined],
])('the PC on screen, once the list tells: %s', async (_name, list, shown) => {
  const { pcs, api, pick } = await started()
  await pick()
  api.list.mockImplementation(list)
  await vi.advanceTimersByTimeAsync(REFRESH_MS)
  expect(pcs.state.shown).toBe(shown)
})

test("signing out forgets the opened PCs, and a list that was on its way stays the old account's", async () => {
  const { pcs, api, tell, pick } = await started()
  await pick()
  tell.shell({ type: 'changed' })
  api.list.mockReturnValue(new Promise(() => {}))
  tell.engine({ type: 'auth.changed', status: SIGNED_OUT })
  await settled()
  expect(pcs.state).toMatchObject({ list: undefined, shown: undefined, openedIds: [] })
})
