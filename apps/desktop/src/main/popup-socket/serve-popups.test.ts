/*
 * Tests the pop-up socket from the daemon's side, mostly over real sockets in temporary home
 * folders. `open` starts the socket with a platform that records what the person would see, and
 * waits for the registration, which the daemon's requests depend on. The tests then cover the
 * normal path, clients without the key, a server that only claims to be the application, and files
 * left in the socket's place. The last two check the Windows pipe name and the answer's text
 * without a socket.
 */
import { spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import path from 'node:path'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { expect, onTestFinished, test, vi } from 'vitest'
import { popupDaemon } from '../../../test/support/popup-daemon'
import { RecordingPlatform } from '../../../test/support/recording-platform'
import { openPopupSocket } from '.'
import { answerText } from './answer-text'
import { popupSocket, servePopups } from './serve-popups'

/**
 * These tests need socket files, file modes and signals as POSIX systems have them.
 */
const withSockets = test.skipIf(process.platform === 'win32')
const socketIn = (home: string) => path.join(home, '.pelmoria', 'app-popup.sock')

const open = async (home = tempFolder()) => {
  const platform = new RecordingPlatform(home)
  const daemon = popupDaemon(home)
  onTestFinished(() => platform.quit())
  openPopupSocket(platform)
  // The registration is written only once the server listens, so before this point a request would
  // have no command to run.
  await vi.waitFor(daemon.registration)
  return { home, platform, daemon }
}

withSockets(
  'the daemon tells and asks the person through the registered command, until the quit',
  async () => {
    const { home, platform, daemon } = await open()
    expect([daemon.registration().pid, statSync(daemon.file).mode & 0o777]).toEqual([process.pid, 0o600])
    // The title looks like an option of Node.js, and the body has a line break and Hangul. All
    // must arrive as plain text.
    expect(await daemon.request(['notify', '--version', '새 글\n둘째 줄'])).toMatchObject({
      code: 0,
      stdout: '',
    })
    expect(platform.notices).toEqual([{ title: '--version', body: '새 글\n둘째 줄' }])

    // No answer has been set on the platform yet, and the result must then be a denial. The body
    // and question are missing here too, which gives the undefined detail below.
    expect((await daemon.request(['ask', '제목'])).stdout).toMatch(/^deny\n/)
    platform.answer = ({ buttons }) => buttons.indexOf('올리기')
    expect((await daemon.request(['ask', '제목', '보낼 글', '올릴까요?'])).stdout).toMatch(/^approve\n/)
    expect(platform.questions).toMatchObject([
      { detail: undefined },
      { title: '제목', message: '올릴까요?', detail: '보낼 글', buttons: ['거절', '올리기'], defaultId: 1 },
    ])

    await platform.quit()
    // Quitting removes the registration as well as the socket file, so the filter finds neither.
    expect([daemon.file, socketIn(home)].filter(existsSync)).toEqual([])
  },
)

withSockets(
  'without the key nothing reaches the person, also not with a proof that the application made',
  async () => {
    const { platform, daemon } = await open()
    const ask = { kind: 'ask', args: ['a', 'b', 'c'] }
    // Three first lines that fail the challenge check: no JSON object, an object without a
    // challenge, and one with text before its 32 digits. The connection closes without a reply,
    // and the second line is never handled.
    for (const first of ['text', ask, { challenge: `helper:${'0'.repeat(32)}` }]) {
      expect(await daemon.stranger(first, { challenge: '0'.repeat(32) })).toBe('')
    }
    // The application proves itself to anyone who sends a valid challenge. That proof can't be
    // sent back as a helper's, since it covers another label and another challenge.
    const { proof } = JSON.parse(await daemon.stranger({ challenge: '0'.repeat(32) }, ask))
    // The second guess has 64 characters like a real proof but 192 bytes, so it must be refused
    // before the comparison, which would throw.
    for (const guess of [proof, '한'.repeat(64)]) {
      await daemon.stranger({ challenge: '0'.repeat(32) }, { ...ask, proof: guess })
    }
    const otherKey = { PELMORIA_APP_POPUP_SECRET: '0'.repeat(64) }
    expect(await daemon.request(['ask'], otherKey)).toMatchObject({ code: 1, stdout: '' })
    expect(platform.questions).toEqual([])
  },
)

// The server says nothing, approves without any proof, or approves after a wrong proof. The helper
// must print nothing and exit with 1 each time.
withSockets.for(['', 'approve\n\n', '{"proof": "0", "challenge": "0"}\napprove\n\n'])(
  'the helper believes nobody who says %j in place of the application',
  async (said) => {
    const { home, daemon } = await open()
    const place = path.join(home, 'other.sock')
    const impostor = createServer((socket) => socket.resume().end(said)).listen(place)
    onTestFinished(() => void impostor.close())
    await once(impostor, 'listening')
    const answer = await daemon.request(['ask'], { PELMORIA_APP_POPUP_SOCKET: place })
    expect(answer).toEqual({ code: 1, stdout: '', stderr: '' })
  },
)

withSockets('the socket of a crashed run is replaced, but no other file', async () => {
  const [crashed, taken] = [tempFolder(), tempFolder()]
  for (const home of [crashed, taken]) mkdirSync(path.dirname(socketIn(home)))
  // SIGKILL leaves no time to close the server, so its socket file stays behind.
  const crash = `net.createServer().listen(process.argv[1], () => process.kill(process.pid, 'SIGKILL'))`
  spawnSync(process.execPath, ['-e', crash, socketIn(crashed)])
  expect(statSync(socketIn(crashed)).isSocket()).toBe(true)
  await open(crashed)

  // An ordinary file is not removed, so listening fails with EADDRINUSE. As `register` runs only
  // after listening, no app.json is written either.
  writeFileSync(socketIn(taken), 'mine')
  const ui = { notify: vi.fn(), ask: vi.fn() }
  const error = await new Promise((onError) =>
    servePopups(ui, { home: taken, env: {}, platform: 'linux', onError }),
  )
  expect(error).toMatchObject({ code: 'EADDRINUSE' })
  expect([readFileSync(socketIn(taken), 'utf8'), existsSync(popupDaemon(taken).file)]).toEqual([
    'mine',
    false,
  ])
})

test('a pipe on Windows has a new name at every start', () => {
  const name = () => popupSocket({ home: 'C:\\Users\\a', env: {}, platform: 'win32' })
  // The 16 digits are a hash of user and home and stay the same. The 32 digits are random and
  // differ at each call.
  expect(name()).toMatch(/^\\\\\.\\pipe\\pelmoria-app-popup-[0-9a-f]{16}-[0-9a-f]{32}$/)
  expect(name()).not.toBe(name())
})

// The line breaks of a note, also "\r\n", become single spaces, so it stays on one line. The 2 and
// 1 match the lengths of the two texts in code points; in UTF-16 units the emoji would count as 2.
test.for([
  [{ approve: null }, 'darwin', ''],
  [{ approve: true }, 'linux', 'approve\n\n'],
  [{ approve: false, note: '안\r\n돼\n요' }, 'win32', 'deny\n2\n1\n안 돼 요\n'],
] as const)('the answer %o on %s', ([answer, platform, text]) => {
  expect(answerText(answer, '요청', '🙂', platform)).toBe(text)
})
