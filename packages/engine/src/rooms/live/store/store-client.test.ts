import { startCloud } from '@pelmoria/stand-ins/cloud'
import { expect, onTestFinished, test } from 'vitest'
import { systemClock } from '../../../core'
import { openStore } from './store-client'

// The fault that this guards against is an endless loop, so it shows as a run that never ends.
test('a client that is closed while a write opens its stream ends', async () => {
  const cloud = await startCloud({ liveRooms: true })
  onTestFinished(() => cloud.close())
  const [auth = '', store = '', database = ''] = String(cloud.env.PELMORIA_ROOM_EMULATORS).split(',')
  const config = { apiKey: 'key', projectId: 'project', databaseURL: null }
  // The loop begins some moments after the close, while the next client connects.
  for (let round = 0; round < 3; round++) {
    const client = openStore(config, 'user', systemClock, { auth, store, database })
    await new Promise((connected) => client.rooms.onTypingMarks('room', connected))
    client.rooms.markTyping('room', true).catch(() => {}) // it is never confirmed
    await expect(client.close()).resolves.toBeUndefined()
  }
})
