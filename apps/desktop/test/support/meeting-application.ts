/*
 * Prepares a temporary folder, a microphone recording, a virtual screen and the meeting data, then
 * starts the application on them and clicks through to the meetings. The folder is also the
 * application's home, so closing removes what it wrote there. On success the caller owns the
 * result and must call `close`; if a step on the page fails, it is closed here and the error is
 * passed on.
 */
import { mkdtempSync, realpathSync, writeFileSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { MeetingView } from '@pelmoria/contract'
import { conversation, prepareMeetings, wavOf } from '@pelmoria/stand-ins/speech'
import { StartedApplication } from './started-application'
import { VirtualScreen } from './virtual-screen'

/** Two voices, one after the other. The microphone repeats them. */
const TWO_VOICES = conversation([
  ['low', 0.5, 6],
  ['high', 7.5, 13],
])

/** The browser would treat a steady tone as noise and remove most of it. */
const KEEP_TONES = `{
  const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices)
  const untouched = { noiseSuppression: false, autoGainControl: false, echoCancellation: false }
  navigator.mediaDevices.getUserMedia = ({ audio }) => open({ audio: { ...audio, ...untouched } })
  null
}`

/** Starts the application on its meeting screen, with stand-in speech models and a file as its microphone. */
export const openMeetingApplication = async (heard: Float32Array = TWO_VOICES) => {
  const folder = realpathSync(mkdtempSync(path.join(tmpdir(), 'pelmoria-')))
  const microphone = path.join(folder, 'microphone.wav')
  writeFileSync(microphone, wavOf(heard))
  const [screen] = await Promise.all([VirtualScreen.open(), prepareMeetings(path.join(folder, 'data'))])
  const application = new StartedApplication(
    folder,
    {
      PATH: process.env.PATH,
      HOME: folder,
      LANG: 'C.UTF-8',
      DISPLAY: screen.display,
      PELMORIA_MICROPHONE_FILE: microphone,
    },
    { browserFlags: '--autoplay-policy=no-user-gesture-required' }, // a call plays without a click
  )
  // The order matters: the application ends and its leftovers are killed before the screen and
  // folder they use go away. The retries cover files that are still busy for a moment.
  const close = async () => {
    await application.end('SIGTERM')
    application.killAll()
    screen.close()
    await rm(folder, { recursive: true, force: true, maxRetries: 5 })
  }
  try {
    const page = await application.page()
    page.setDefaultTimeout(60_000)
    const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
    await page.getByRole('textbox', { name: '메시지 입력' }).waitFor()
    await page.evaluate(`pelmoria.call('apps.install', { id: 'meeting' })`)
    // This replaces `getUserMedia` in the loaded page only, so it has to run before a recording
    // opens the microphone, and a reload would undo it.
    await page.evaluate(KEEP_TONES)
    await button('회의').click()
    return {
      ...{ folder, page, button, close },
      bar: page.locator('[data-meeting-bar]'),
      meetings: () =>
        page.evaluate<MeetingView[]>(`pelmoria.call('meeting.list', {}).then((all) => all.meetings)`),
      importFile: async (file: string) => {
        // The file goes straight to the input, which does not wait for the button, so the wait for
        // its enabled state is explicit.
        await page.locator('button:enabled', { hasText: '녹음 파일 가져오기' }).waitFor()
        await page.locator('main input[type=file]').setInputFiles(file)
      },
    }
  } catch (error) {
    await close()
    throw error
  }
}
