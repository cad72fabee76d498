// Meetings in the started application: the browser's real audio path and decoders, the real speech library and script.
import { execFileSync } from 'node:child_process'
import { readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { MEET_ORIGIN } from '@pelmoria/contract'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { conversation, wavOf } from '@pelmoria/stand-ins/speech'
import { expect, onTestFinished } from 'vitest'
import { openMeetingApplication } from './support/meeting-application'
import { APPLICATION_NEEDS } from './support/started-application'
import { SCREEN_NEEDS } from './support/virtual-screen'

/**
 * Python and ffmpeg are needed besides the screen and the application; ffmpeg makes the files to
 * import.
 */
const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS, 'python3', 'ffmpeg')

/** Collects every text of the bar, since the progress of a short meeting is shown only briefly. */
const WATCH_BAR = `{
  const bar = document.querySelector('[data-meeting-bar]')
  globalThis.barSaid = ''
  const changes = { subtree: true, childList: true, characterData: true }
  new MutationObserver(() => (barSaid += bar.textContent)).observe(bar, changes)
}`

/** The other side of a call: a high voice that speaks three of every six seconds. */
const CALL = `<script>
  const context = new AudioContext(), line = context.createMediaStreamDestination()
  const voice = new OscillatorNode(context, { frequency: 2000 }), volume = new GainNode(context, { gain: 0 })
  for (let at = 0; at < 240; at += 3) volume.gain.setValueAtTime(at % 6 ? 0.3 : 0, at)
  voice.connect(volume).connect(line)
  voice.start()
  Object.assign(document.documentElement.appendChild(new Audio()), { srcObject: line.stream }).play()
  document.title = 'call'
</script>`

/**
 * The WAV and OGG files are as a recorder leaves them when it loses power: without sizes, or cut off. The M4A file has
 * a damaged spot in its middle.
 */
const DAMAGE = new Map([
  [
    '회의.wav',
    (file: Buffer) => file.fill(0, 4, 8).fill(0, file.indexOf('data') + 4, file.indexOf('data') + 8),
  ],
  ['꺼진.ogg', (file: Buffer) => file.subarray(0, -100)],
  ['회의.m4a', (file: Buffer) => file.fill('x', file.length >> 1, (file.length >> 1) + 300)],
])

/**
 * Closing is registered as soon as the application is open, so a test that fails halfway leaves
 * none running.
 */
const open = async (heard?: Float32Array) => {
  const opened = await openMeetingApplication(heard)
  onTestFinished(opened.close)
  return opened
}

test('a recording becomes minutes with a name, which the next one knows although its page went away', async () => {
  const { page, button, bar, meetings } = await open()
  const transcript = page.getByRole('region', { name: '실시간 받아쓰기' })
  await button('회의 녹음').click()
  // With no Meet tab open, the recording goes on with the microphone alone and says so.
  await page.getByText('열린 Meet 탭이 없어 마이크만 녹음해요').waitFor()
  await transcript.getByText('가 가').first().waitFor()
  // Written between the two voices, so the memo, the first speaker and the second all have to find
  // their place in the minutes.
  await page.getByRole('textbox', { name: '회의 메모' }).fill('마감은 금요일')
  await page.keyboard.press('Enter')
  await transcript.getByText('나 나').first().waitFor()
  // Has to watch before the recording stops, since the progress may be gone by the time the test
  // could look.
  await page.evaluate(WATCH_BAR)
  await button('멈추기').click()
  await button('닫기').click()
  expect(await page.evaluate('barSaid')).toContain('회의록 만드는 중 — ')

  await button('이름 붙이기').first().click()
  await page.getByRole('menuitem', { name: '이름 직접 쓰기…' }).click()
  await page.getByRole('textbox', { name: '이름' }).fill('수아')
  await page.keyboard.press('Enter')
  await page.getByText(/말한 사람.*수아/).waitFor()
  const [first] = await meetings()
  // With the `s` flag `.*` runs across lines, while `[^\n]*` stays in the speaker's line. So the
  // words '가 가' must follow directly under 수아, and '나 나' under the speaker who has no name yet.
  expect(readFileSync(String(first?.minutesPath), 'utf8')).toMatch(
    /마감은 금요일.*수아[^\n]*\s*가 가.*화자 2[^\n]*\s*나 나/s,
  )

  await button('회의 녹음').click()
  // Waits for a counter from 00:07 to 00:59, so there is enough speech to know the voice by.
  await bar.getByText(/00:(0[7-9]|[1-5]\d)/).waitFor()
  // No Enter here: the memo is still being written when the page goes away, and must be in its
  // field afterwards.
  await page.getByRole('textbox', { name: '회의 메모' }).fill('그리고 다음')
  // Takes the two digits after the colon, so '00:07' gives 7; this holds only within the first
  // minute.
  const shownSec = await page.evaluate<number>(
    `Number(document.querySelector('[data-meeting-bar]').textContent.match(/:(\\d\\d)/)[1])`,
  )
  // On a busy machine sound is stored later than the counter shows it, and sound not yet stored is lost with the page.
  const storedSec = async () => (await meetings())[0]?.durationSec
  await expect.poll(storedSec).toBeGreaterThanOrEqual(shownSec)
  // The reload waits for a timer, so that the evaluation can return before its page is gone.
  await page.evaluate('void setTimeout(() => location.reload())')
  // The interrupted recording is not lost: it is offered to be made into minutes.
  await button('회의록 만들기').click()
  await bar.getByRole('button', { name: '열기' }).click()
  // '(자동)' marks a name given by the voice, learned from the first meeting, without anyone typing
  // it again.
  await page.getByText('수아 · 1분 (자동)').waitFor()
  expect(await page.getByRole('textbox', { name: '회의 메모' }).inputValue()).toBe('그리고 다음')
  expect(await storedSec()).toBeGreaterThanOrEqual(shownSec)
})

test('the other side of a Meet call is recorded with the microphone, until its tab goes', async () => {
  // The low voice speaks from 0.5 to 2.5 seconds, and the call's voice is high, so the words tell
  // which side was heard.
  const { page, button } = await open(conversation([['low', 0.5, 2.5]], 7))
  // The call opens in a tab of its own, so the requests are caught for the whole browser and not
  // just for this page.
  const network = await page.context().browser()?.newBrowserCDPSession()
  network?.on('Fetch.requestPaused', ({ requestId }) => {
    const responseHeaders = [{ name: 'content-type', value: 'text/html' }]
    const answer = { requestId, responseCode: 200, responseHeaders, body: btoa(CALL) }
    network.send('Fetch.fulfillRequest', answer).catch(() => {}) // The tab may have closed.
  })
  // Only requests to Meet are held and answered with the page above; the rest go on as usual.
  await network?.send('Fetch.enable', { patterns: [{ urlPattern: `${MEET_ORIGIN}/*` }] })
  await page.evaluate(`pelmoriaShell.browser.open('zun:call', '${MEET_ORIGIN}/abc-defg-hij')`)
  // The tab must be found before the recording starts, or the microphone alone would be recorded.
  await expect
    .poll(() => page.evaluate('pelmoriaShell.meetingTab.find()'), { timeout: 60_000 })
    .toMatchObject({ title: 'call' })

  await button('회의 녹음').click()
  await page.getByText('Google Meet 소리와 마이크를 함께 녹음 중이에요').waitFor()
  const transcript = page.getByRole('region', { name: '실시간 받아쓰기' })
  // '나 나' comes from the call and '가' from the microphone; both must be there.
  for (const word of ['나 나', '가']) await transcript.getByText(word).first().waitFor()
  await page.evaluate(`pelmoriaShell.browser.closeTab('zun:call', 't1')`)
  await page.getByText('Meet 탭 소리가 끊겼어요').waitFor()
})

test('every offered format is imported with its length and both channels, also when damaged; a file without sound is refused', async () => {
  const { folder, page, meetings, importFile } = await open()
  const file = (name: string) => path.join(folder, name)
  // One voice speaks only on the left, from 0.5 to 2.5 seconds, the other only on the right, from
  // 3.5 to 5.5. An import that reads a single channel loses one of them.
  writeFileSync(file('left.wav'), wavOf(conversation([['low', 0.5, 2.5]], 6)))
  writeFileSync(file('right.wav'), wavOf(conversation([['high', 3.5, 5.5]], 6)))
  const formats = ['mp3', 'm4a', 'ogg', 'webm', 'flac', 'wav']
  const names = [...formats.map((format) => `회의.${format}`), '꺼진.ogg', '높은.flac']
  const rates: Record<string, string> = { '회의.webm': '48000', '높은.flac': '192000' }
  for (const name of names) {
    // `amerge` puts the two mono files side by side as the channels of one stereo file.
    const stereo = ['-i', file('left.wav'), '-i', file('right.wav'), '-filter_complex', 'amerge']
    // Ogg pages of 20 milliseconds keep the loss small when the end is cut off: a damaged last
    // page takes only a moment of sound with it, within the tolerance checked below.
    const output = [
      '-ar',
      rates[name] ?? '44100',
      ...(name.endsWith('ogg') ? ['-page_duration', '20000'] : []),
    ]
    execFileSync('ffmpeg', ['-v', 'error', ...stereo, ...output, file(name)])
    // Looked up by the full name, so '회의.ogg' stays whole while '꺼진.ogg' is cut off.
    const damage = DAMAGE.get(name)
    if (damage) writeFileSync(file(name), damage(readFileSync(file(name))))
    await importFile(file(name))
    // Waits for the minutes of each file before the next one is imported.
    await page.getByRole('button', { name: new RegExp(`${name}.*회의록 있음`) }).waitFor()
  }
  for (const { fileName, durationSec, minutesPath } of await meetings()) {
    // Every file lasts 6 seconds, the damaged ones nearly so. The file name as message tells which
    // format failed.
    expect(Math.abs(durationSec - 6), String(fileName)).toBeLessThan(0.2)
    expect(readFileSync(String(minutesPath), 'utf8'), String(fileName)).toMatch(/가 가.*나 나/s)
  }

  // Has the ending of a sound file but holds plain text, so the refusal must come from reading it,
  // not from its name.
  writeFileSync(file('글.mp3'), '소리가 아니에요'.repeat(1000))
  await importFile(file('글.mp3'))
  await page.getByRole('alert').getByText('이 파일은 소리를 읽지 못했어요').waitFor()
  // 7201 seconds is one more than two hours. Silence in one channel at a low rate is quick to make
  // and small.
  const silence = ['-f', 'lavfi', '-i', 'anullsrc=r=8000:cl=mono', '-t', '7201']
  execFileSync('ffmpeg', ['-v', 'error', ...silence, file('긴.flac')])
  await importFile(file('긴.flac'))
  await page.getByRole('alert').getByText('2시간이 넘는 녹음은 가져올 수 없어요').waitFor()
  // Only the good files are listed, so neither refused one left a meeting behind.
  expect(await meetings()).toHaveLength(names.length)
})
