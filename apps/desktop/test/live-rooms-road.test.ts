// Live rooms in the started application, which knows only the addresses of the stand-in servers.
import { truncateSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { clientMessageId, type EngineClient, ROOM_FILE_BYTES } from '@pelmoria/contract'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { expect, onTestFinished } from 'vitest'
import { ROOMS_CLOUD, signedIn } from './support/room-application'
import { APPLICATION_NEEDS, StartedApplication } from './support/started-application'
import { testCloud } from './support/test-cloud'
import { SCREEN_NEEDS, VirtualScreen } from './support/virtual-screen'

const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS)

const ME = 'me@example.com'
const PATIENT = { timeout: 60_000 }

/** The page's global that calls the engine. */
declare const pelmoria: EngineClient

test('the page sends a file of 100 MiB straight to the storage, and may connect to no other origin', async () => {
  const cloud = await testCloud(ROOMS_CLOUD)
  const roomId = cloud.rooms.create('빵집', ME)
  const folder = tempFolder()
  const env = signedIn(cloud, ME, folder)
  const file = path.join(folder, 'large.zip')
  writeFileSync(file, '')
  // Stretches the empty file to its full size without writing 100 MiB of content from here.
  truncateSync(file, ROOM_FILE_BYTES)

  const screen = await VirtualScreen.open()
  const application = new StartedApplication(folder, {
    ...env,
    HOME: folder,
    DISPLAY: screen.display,
    PATH: process.env.PATH,
  })
  // Registered before the first wait on the page, so a start that fails is cleaned up too.
  onTestFinished(() => {
    application.killAll()
    screen.close()
  })
  const page = await application.page()
  // The room calls below need the live connection, so the test waits until the cloud sees this
  // user online.
  await expect.poll(() => cloud.rooms.online(cloud.accounts.user(ME).userId), PATIENT).toBe(true)
  await page.getByRole('navigation').first().waitFor(PATIENT)

  // The input is never put into the document; the handle alone keeps hold of it.
  const input = await page.evaluateHandle(() =>
    Object.assign(document.createElement('input'), { type: 'file' }),
  )
  const devtools = await page.context().newCDPSession(page)
  // A devtools session cannot use Playwright's handle, so the element goes through a global, which
  // `Runtime.evaluate` turns into an object id. The `&& undefined` keeps the window from being
  // sent back as the result.
  await input.evaluate((element) => Object.assign(window, { chooser: element }) && undefined)
  const { result } = await devtools.send('Runtime.evaluate', { expression: 'chooser' })
  // Hands over only the path, so the browser reads the file itself and its bytes do not pass
  // through the test's connection.
  await devtools.send('DOM.setFileInputFiles', { objectId: result.objectId, files: [file] })

  const memoryBefore = application.peakMemory()
  // The order counts: the engine first gives an address and headers for the upload, the page then
  // puts the file there, and only a stored file is named in the message. `messageId` ties the
  // first call to the last.
  const status = await input.evaluate(
    async ({ files: chosen }, message) => {
      const [body] = chosen as unknown as [File]
      const asked = [{ name: body.name, size: body.size, type: body.type }]
      const { files, uploads } = await pelmoria.call('rooms.live.fileUploads', { ...message, files: asked })
      const { status } = await fetch(String(uploads[0]?.url), {
        method: 'PUT',
        headers: uploads[0]?.headers,
        body,
      })
      await pelmoria.call('rooms.live.send', {
        roomId: message.roomId,
        id: message.messageId,
        body: '',
        files,
      })
      return status
    },
    { roomId, messageId: clientMessageId() },
  )
  expect(status).toBe(200)
  await expect
    .poll(() => cloud.rooms.messages(roomId))
    .toMatchObject([{ files: [{ name: 'large.zip', size: ROOM_FILE_BYTES }] }])
  // A peak keeps even a brief copy in view: one whole copy of the file would add 100 MiB, more
  // than the 75 MiB allowed.
  expect(application.peakMemory() - memoryBefore).toBeLessThan(ROOM_FILE_BYTES * 0.75)

  // The same storage server under another host name is another origin, so the policy has to stop
  // the request, not an absent server. The listener is set before the fetch so that the event is
  // not missed; the fetch's own failure is of no interest.
  const refused = page.evaluate(
    (other) =>
      new Promise((resolve) => {
        document.addEventListener('securitypolicyviolation', ({ effectiveDirective }) =>
          resolve(effectiveDirective),
        )
        fetch(other).catch(() => {})
      }),
    cloud.rooms.storageOrigin.replace('127.0.0.1', 'localhost'),
  )
  expect(await refused).toBe('connect-src')
  expect(await application.end('SIGTERM')).toBe(0)
})
