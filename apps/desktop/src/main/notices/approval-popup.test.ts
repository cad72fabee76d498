import type { Approval } from '@pelmoria/contract'
import { expect, test, vi } from 'vitest'
import { RecordingPlatform } from '../../../test/support/recording-platform'
import { makePopup } from '../windows/popup-window'
import { createApprovalPopup, type PopupDeps } from './approval-popup'

const start = () => {
  const platform = new RecordingPlatform('')
  const clock = { now: 0 }
  const call = vi.fn<PopupDeps['call']>(async () => ({ ok: true }))
  const popup = createApprovalPopup({
    win: (dismissed) => makePopup(platform, dismissed),
    call,
    projectName: async () => null,
    enabled: () => true,
    looking: () => false,
    go: () => {},
    now: () => clock.now,
  })
  const request = (id: string, more?: Partial<Approval>) =>
    popup.onEvent({
      type: 'approval.requested',
      approval: {
        id,
        sessionKey: 'project:1',
        tool: 'Bash',
        summary: '',
        input: {},
        status: 'pending',
        ...more,
      },
    })
  const ids = () => popup.cards().map(({ approval }) => approval.id)
  return { platform, clock, call, popup, request, ids }
}

test.for<[string, Partial<Approval>, object | null]>([
  ['decline', {}, { decision: 'decline' }],
  ['always', { rule: 'npm test' }, { decision: 'approve', remember: true }],
  ['always', { rememberPcOnly: true, grantOffer: '늘 허용' }, { decision: 'approve', remember: true }],
  ['always', { grantOffer: '늘 허용' }, null],
  ['edit', { tool: 'AskUserQuestion' }, { decision: 'edit', updatedInput: 'input' }],
  ['edit', { tool: 'AskUserQuestion', noEdit: true }, null],
  ['edit', {}, null],
  ['yes', {}, null],
])('"%s" for %o', async ([decision, approval, sent]) => {
  const { popup, request, call } = start()
  request('a', approval)
  expect(await popup.decide('a', decision, 'input')).toEqual({ ok: sent !== null })
  expect(call.mock.calls).toEqual(sent ? [['approval.decide', { id: 'a', ...sent }]] : [])
})

test('a double click answers one card, and a failed answer can be given again', async () => {
  const { popup, request, call, clock, ids } = start()
  request('a')
  request('b')
  call.mockRejectedValueOnce(new Error('disk full'))
  const failing = popup.decide('a', 'approve')
  clock.now = 400
  expect(await popup.decide('a', 'approve')).toEqual({ ok: false })
  await expect(failing).rejects.toThrow('disk full')

  expect(await popup.decide('a', 'approve')).toEqual({ ok: true })
  clock.now = 799
  expect(await popup.decide('b', 'approve')).toEqual({ ok: false })
  expect([ids(), call.mock.calls.length]).toEqual([['b'], 2])
})

test('a click that the window has caught by appearing under the pointer answers nothing', async () => {
  const { platform, popup, request, call, clock } = start()
  request('a')
  clock.now = 5000 // The window takes this long to appear.
  await vi.waitFor(() => expect(platform.windows[0]?.visible).toBe(true))
  await Promise.resolve()
  clock.now = 5399
  expect(await popup.decide('a', 'approve')).toEqual({ ok: false })
  clock.now = 5400
  expect(await popup.decide('a', 'approve')).toEqual({ ok: true })
  expect(call).toHaveBeenCalledOnce()
})

test('the latest twenty pending approvals have one card each, in a window that is made again when lost', async () => {
  const { platform, popup, request, ids } = start()
  const all = Array.from({ length: 21 }, (_, n) => `a${n}`)
  for (const id of [...all, 'a1']) request(id)
  request('over', { status: 'declined' })
  expect(ids()).toEqual(all.slice(1))
  expect(popup.cards()[0]?.where).toEqual({ project: null, title: '대화' })

  await expect.poll(() => platform.windows).toMatchObject([{ visible: true }])
  await platform.windows[0]?.destroy()
  request('b')
  await expect.poll(() => platform.windows[1]?.visible).toBe(true)
})

test('a card that goes before the window is there never shows it', async () => {
  const { platform, popup, request } = start()
  const shown = vi.fn()
  platform.onWindow((window) => Object.assign(window, { showInactive: shown }))
  request('a')
  popup.close()
  await expect.poll(() => platform.windows).toHaveLength(1)
  expect(shown).not.toHaveBeenCalled()
})
