/*
 * Shares a meeting's minutes into a room and reads them back as the other member. One engine
 * records the meetings while signed out and is stopped; a signed-in PC then opens the same data
 * folder and shares them. The steps build on each other: refusals, lost connections, edited
 * minutes, and at last a deleted file.
 */
import { readFileSync, rmSync, writeFileSync } from 'node:fs'
import { instantFolder, startMeetings } from '@pelmoria/engine/testing/meeting-fixture'
import { expect, test } from 'vitest'
import { roomPc } from '../../../../test/support/room-pc'
import { ASKER, MATE, roomTeam } from '../../../../test/support/room-team'

test("finished minutes reach the room's members, and no room of other people", async () => {
  const [dataDir, world] = await instantFolder()
  const signedOut = await startMeetings(dataDir, world)
  const { id, title, minutesPath } = await signedOut.finish(await signedOut.record())
  const unfinished = await signedOut.record()
  const { cloud, room } = await roomTeam()
  await expect(signedOut.call('meeting.share', { id, roomId: room })).rejects.toThrow(
    '먼저 pelmoria에 로그인해 주세요',
  )
  await signedOut.engine.stop()

  const { call } = await roomPc(cloud, ASKER, { dataDir, world })
  const share = (id: string, roomId = room) => call('meeting.share', { id, roomId })
  await expect(share('none')).rejects.toThrow('회의를 찾을 수 없어요')
  await expect(share(unfinished)).rejects.toThrow('meeting_not_processed')
  await expect(share(id, cloud.rooms.create('남의 방', MATE))).rejects.toThrow('not_member')

  // With `before` the request is lost and sharing fails; with `after` only the answer is lost, and
  // sharing still returns the document's id. The single document message checked below shows that
  // the lost answer caused no duplicate.
  cloud.traffic.next('document_share', { cut: 'before' })
  await expect(share(id)).rejects.toThrow('서버에 연결하지 못했어요')
  cloud.traffic.next('document_share', { cut: 'after' })
  const { documentId } = await share(id)
  expect(cloud.rooms.call(MATE, 'document_get', { id: documentId })).toMatchObject({
    roomId: room,
    title,
    body: readFileSync(minutesPath, 'utf8'),
    speakers: ['화자 1'],
  })
  expect(cloud.rooms.messages(room).filter(({ kind }) => kind === 'document')).toMatchObject([
    { body: title },
  ])

  // Title and speakers follow the file as it is now: without a heading the title falls back to one
  // with a date, and the bold name becomes the speaker.
  const edited = '## 대화\n\n**누군가** 00:01\n네\n' // without the title, and with another name
  writeFileSync(minutesPath, edited)
  const { documentId: second } = await share(id)
  expect(cloud.rooms.call(MATE, 'document_get', { id: second })).toMatchObject({
    title: expect.stringMatching(/^회의록 · \d{4}-\d\d-\d\d$/),
    body: edited,
    speakers: ['누군가'],
  })

  rmSync(minutesPath)
  await expect(share(id)).rejects.toThrow('meeting_minutes_gone')
  // With `madeAnew` the share succeeds although the file is gone.
  await call('meeting.share', { id, roomId: room, madeAnew: true })
})
