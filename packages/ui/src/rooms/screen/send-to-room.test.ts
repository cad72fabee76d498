import type { RoomImage, RoomMessageView } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import type { LiveClient } from '../client/engine-live'
import { ROOM } from '../texts'
import { sendToRoom } from './send-to-room'

interface Case {
  text: string
  image?: boolean
  file?: 'arrives' | 'is lost'
  offline?: boolean
  /** The server's answer is lost, with or without the message. */
  answer?: 'is lost' | 'is lost too'
}

const steps = async ({ text, image, file, offline, answer }: Case) => {
  const done: string[] = []
  const step = async (name: string, body = '') => void done.push(`${name} ${body.slice(0, 5)}`.trim())
  const client = { directText: () => true, files: () => true, typing: () => {}, markRead: () => step('read') }
  const live = offline ? null : (client as unknown as LiveClient)
  const shown = [{ body: text } as RoomMessageView]
  const rooms = {
    send: async (_: string, body: string) => {
      await step('server', body)
      if (answer) throw new Error('timeout')
    },
    messages: async () => (answer === 'is lost' ? [...shown, ...shown] : shown),
  }
  const send = sendToRoom(rooms, 'room', {
    live,
    session: live,
    messages: { reload: () => step('reload'), loaded: true, value: shown },
    sendDirect: (body, images) => step(images?.length ? 'pictures' : 'direct', body),
    sendFiles: async (body, _, { wait } = {}) => {
      await step('files', body)
      if (wait && file === 'is lost') throw new Error('lost')
    },
  })
  await send(text, image ? [{} as RoomImage] : [], file ? [{} as File] : [], () => step('emptied')).catch(
    ({ message }) => done.push(message),
  )
  return done
}

test.each<[Case, string[]]>([
  [{ text: 'a'.repeat(20_000) }, ['direct aaaaa']],
  [{ text: 'a'.repeat(20_001) }, ['emptied', 'server aaaaa', 'read']],
  [{ text: '글', file: 'arrives' }, ['files 글']],
  [{ text: '글', image: true, file: 'arrives' }, ['pictures 글', 'emptied', 'files']],
  [
    { text: '@ai 봐', image: true, file: 'arrives' },
    ['pictures', 'files', 'emptied', 'server @ai 봐', 'read'],
  ],
  [{ text: '@AI', file: 'is lost' }, ['files', 'emptied', 'lost']],
  [{ text: '@AI', answer: 'is lost' }, ['emptied', 'server @AI', 'read']],
  [{ text: '@AI', answer: 'is lost too' }, ['emptied', 'server @AI', 'timeout']],
  [{ text: 'a'.repeat(20_001), answer: 'is lost too' }, ['emptied', 'server aaaaa', ROOM.tooLong]],
  [{ text: '글', offline: true }, ['emptied', 'server 글', 'reload']],
  [{ text: '글', image: true, offline: true }, [ROOM.imagesOff]],
  [{ text: '글', file: 'arrives', offline: true }, [ROOM.filesOff]],
])('the way of message %#', async (message, expected) => {
  expect(await steps(message)).toEqual(expected)
})
