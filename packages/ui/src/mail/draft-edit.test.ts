import { type EngineClient, RemoteCallError } from '@pelmoria/contract'
import { expect, test, vi } from 'vitest'
import { DraftEdit } from './draft-edit'

test('a reply whose answer was lost with the line stays one draft', async () => {
  const body = '네, 알겠습니다.\n감사합니다.'
  const call = vi.fn(async (method: string, _: object): Promise<object> => {
    if (method === 'mailbox.thread')
      return { thread: { messages: [{ draftId: 'made', text: `${body}\n`.replaceAll('\n', '\r\n') }] } }
    if (call.mock.calls.length === 1) throw new RemoteCallError('연결이 끊겼어요', 'disconnected')
    return { draftId: 'made' }
  })
  const lines = { to: 'seojun@wheat.example', cc: '', bcc: '', subject: 'Re: 밀가루' }
  const edit = DraftEdit.of('shop t', { ...lines, body: '', replyTo: 'm1', threadId: 't', files: [] })
  edit.write('body', body)
  for (let presses = 0; presses < 2; presses++) await edit.save({ call } as unknown as EngineClient, 'shop')
  expect(call).toHaveBeenLastCalledWith(
    'mailbox.saveDraft',
    expect.objectContaining({ draftId: 'made', body }),
  )
  expect(edit.state.ended).toBe('saved')
})
