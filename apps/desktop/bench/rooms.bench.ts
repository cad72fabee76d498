// A team room on screen: how soon a message is painted, whether a busy room holds up typing, what a large file costs.
import { mkdtempSync, readFileSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { ROOM_FILE_BYTES } from '@pelmoria/contract'
import { startCloud } from '@pelmoria/stand-ins/cloud'
import { ROOMS_CLOUD, signedIn } from '../test/support/room-application'
import { StartedApplication } from '../test/support/started-application'
import { VirtualScreen } from '../test/support/virtual-screen'

const [ANN, BEN] = ['ann@example.com', 'ben@example.com']

const folder = realpathSync(mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-')))
const screen = await VirtualScreen.open()
const cloud = await startCloud({ ...ROOMS_CLOUD, record: false })
const room = cloud.rooms.create('bench', ANN, BEN)
let count = 0
const nextText = () => `Message ${++count} with **some** words.`
const sendMessage = (body = nextText()) => cloud.rooms.call(BEN, 'room_send', { room, body })
// Each call raises count through nextText, which ends the loop after Message 100.
while (count < 100) sendMessage()

const started = new StartedApplication(folder, {
  ...process.env,
  ...signedIn(cloud, ANN, folder),
  HOME: folder,
  DISPLAY: screen.display,
  DBUS_SESSION_BUS_ADDRESS: undefined,
})
process.on('exit', () => {
  started.killAll()
  screen.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
})

const page = await started.page()
const button = (name: string | RegExp) => page.getByRole('button', { name })
for (const name of [/^팀 채팅/, /^bench/, '크게 보기']) await button(name).click()
await page.getByRole('dialog').waitFor({ state: 'detached' })
await button('파일 붙이기').waitFor()
await page.getByText('Message 100 ').waitFor()
const box = page.getByRole('textbox')

const timeToPaint = async () => {
  const text = `Painted ${++count}.`
  // The script ends in 0 because evaluate would otherwise wait for the promise, and the message
  // that settles it is sent only afterwards. The clock starts when the event reaches the page, so
  // the way through the cloud does not count.
  await page.evaluate(`globalThis.painted = new Promise((resolve) => {
    const stop = pelmoria.onEvent(({ event }) => {
      if (event?.messages?.at(-1)?.body !== '${text}') return
      stop()
      const start = performance.now()
      const look = () => {
        if (document.querySelector('main').textContent.includes('${text}')) {
          setTimeout(() => resolve(performance.now() - start)) // once this frame is painted
        } else requestAnimationFrame(look)
      }
      requestAnimationFrame(look)
    })
  }); 0`)
  sendMessage(text)
  return page.evaluate<number>('painted')
}

const longestFrame = async () => {
  await page.evaluate(`globalThis.watched = { last: performance.now(), longest: 0 }
    requestAnimationFrame(function look() {
      watched.longest = Math.max(watched.longest, performance.now() - watched.last)
      watched.last = performance.now()
      watched.next = requestAnimationFrame(look)
    })`)
  // setInterval passes no argument, so each call gets a fresh text. Typing the 38 characters below
  // takes about 3 seconds, in which some 60 messages are sent.
  const talking = setInterval(sendMessage, 50)
  await box.pressSequentially('Typing goes on while the others talk. ', { delay: 80 })
  clearInterval(talking)
  // Stops the frame loop as well, which would otherwise run on into the next measurement.
  const longest = await page.evaluate<number>('cancelAnimationFrame(watched.next), watched.longest')
  // Text left here would go out with the next Enter, which memoryOfUpload presses.
  await box.clear()
  return longest
}

/** Anonymous memory of the application and its browser. File pages that the system caches do not count. */
const privateMegabytes = () =>
  started.processes().reduce((sum, id) => {
    try {
      // The kernel gives kB: 51200 becomes 50. A process without that line counts as 0.
      return (
        sum + Number(/RssAnon:\s*(\d+)/.exec(readFileSync(`/proc/${id}/status`, 'latin1'))?.[1] ?? 0) / 1024
      )
    } catch {
      return sum // The process has ended meanwhile.
    }
  }, 0)

const largeFile = path.join(folder, 'large.bin')
writeFileSync(largeFile, Buffer.alloc(ROOM_FILE_BYTES, 1))

const memoryOfUpload = async () => {
  // Not through Playwright: for a remote browser it would send the file's content.
  const devtools = await page.context().newCDPSession(page)
  const { result } = await devtools.send('Runtime.evaluate', {
    expression: "document.querySelector('input[type=file]:not([accept])')",
  })
  await devtools.send('DOM.setFileInputFiles', { objectId: result.objectId, files: [largeFile] })
  await button('large.bin 빼기').waitFor()
  // Taken once the file is attached, so that only the sending counts.
  const before = privateMegabytes()
  let most = before
  await box.press('Enter')
  while (cloud.rooms.objects.size === 0) {
    // Samples are at least 20 ms apart, so a shorter peak can go unseen.
    most = Math.max(most, privateMegabytes())
    await pause(20)
  }
  // An object left here would end the loop of the next run at once, with a result of 0.
  cloud.rooms.objects.clear()
  return most - before
}

export const close = () => cloud.close()

export default {
  "from a room's event in the page to the painted message": { aim: 50, run: timeToPaint },
  'longest frame while typing among 20 messages a second': { aim: 50, run: longestFrame },
  'memory that sending a file of 100 MiB adds': { aim: 50, unit: 'MB', run: memoryOfUpload },
}
