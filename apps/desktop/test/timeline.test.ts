// The timeline editor with a simulated engine, and with real videos in its monitor.
import path from 'node:path'
import {
  type GraphEntry,
  NOT_REACHED,
  type Timeline,
  type TimelineSources,
  type WorkFile,
} from '@pelmoria/contract'
import { runFfmpeg, writeClip, writeSound } from '@pelmoria/engine/testing/clips'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import type { Locator } from 'playwright-core'
import { PNG } from 'pngjs'
import { expect } from 'vitest'
import { ApplicationPage } from './support/application-page'
import { GRAPHS, graphEntry, withGraphs } from './support/generation-page'
import { openTimelines, timelineFile, withTimelines } from './support/timeline-page'

/**
 * One application page, `app`, serves the tests here. Most of them open a timeline through
 * `openTimelines`, act on it by pointer, key or touch, and then poll, because the editor draws and
 * saves asynchronously. `openFilm` writes real media for `FILM` and returns helpers that read two
 * sides of the same state: the stored JSON, and what the page shows. The arrays and objects given
 * to the engine's answers stay in the test's hands. A test changes them and then sends an event
 * with `app.tell`, so the order is change first, event second.
 */
const test = testWith('ffmpeg')
const app = new ApplicationPage()

/** Two clips that show another colour in each second, a title and a sound. */
const FILM: Timeline = {
  version: 1,
  fps: 25,
  width: 1280,
  height: 720,
  media: { warm: { file: 'warm.mp4' }, cold: { file: 'cold.mp4' }, song: { file: 'song.wav' } },
  tracks: [
    {
      id: 'V1',
      kind: 'video',
      clips: [
        { id: 'c1', media: 'warm', at: 0, in: 0, out: 2 },
        { id: 'c2', media: 'cold', at: 2, in: 1, out: 3 },
      ],
    },
    { id: 'V2', kind: 'video', clips: [] },
    { id: 'A1', kind: 'audio', clips: [{ id: 'a1', media: 'song', at: 0, in: 0, out: 4 }] },
    { id: 'T1', kind: 'text', clips: [{ id: 't1', text: '빵집', at: 0.4, duration: 1, y: 0.9 }] },
  ],
}

/**
 * Builds the film on disk, opens it and returns the handles. `media`, `sources` and the entry in
 * `files` must remain the same objects that the engine answers from: tests replace entries in the
 * first two, and `stored` reads the third again on each call to see what has been saved so far.
 */
const openFilm = async () => {
  const folder = tempFolder()
  // One colour lasts one second. With the cuts in `FILM`, the film shows red in second 0, white in
  // 1, then blue in 2 and lime in 3, since c2 starts one second into the cold clip. The unused
  // seconds at the ends leave room to trim.
  const media = {
    warm: writeClip(path.join(folder, 'warm.mp4'), ['red', 'white', 'red'], { pitch: 440 }),
    cold: writeClip(path.join(folder, 'cold.mp4'), ['white', 'blue', 'lime', 'white']),
    song: writeSound(path.join(folder, 'song.wav'), 220, 5),
  }
  const video = (seconds: number) => ({ kind: 'video', seconds, audio: true }) as const
  const sources: TimelineSources = {
    warm: video(3),
    cold: video(4),
    song: { kind: 'audio', seconds: 5, audio: true },
  }
  const files = [timelineFile('film.json', FILM)]
  const page = await openTimelines(app, { media, sources, files })
  await page.setViewportSize({ width: 1280, height: 1000 })
  const stored = (): Timeline => JSON.parse(files[0]?.text ?? '')
  const clips = (track: string) => stored().tracks.find(({ id }) => id === track)?.clips ?? []
  // The separator belongs to the pattern: after a cut there is also a clip `c1-2`, which a bare
  // `^c1` would match too.
  const clip = (id: string) => app.button(new RegExp(`^${id} · `))
  const monitor = page.getByRole('img', { name: 'Program 미리보기' })
  /** The colour in the monitor's middle. */
  const colour = async () => {
    const { data, width, height } = PNG.sync.read(await monitor.screenshot())
    // The pixels lie row by row with four bytes each. In an image 100 wide and 50 high, the middle
    // is (25 × 100 + 50) × 4 = byte 10200.
    const at = (Math.floor(height / 2) * width + Math.floor(width / 2)) * 4
    const [red = 0, green = 0, blue = 0] = data.subarray(at, at + 3)
    // Names the channels above half strength, which tolerates the losses of video compression.
    // White gives `red green blue` and black an empty string. Lime gives `green`; the named colour
    // green has just 128 in that channel and would not count.
    return ['red', 'green', 'blue'].filter((_, i) => ([red, green, blue][i] ?? 0) > 128).join(' ')
  }
  const time = () => page.getByLabel('재생 위치 시간').textContent()
  const editor = page.getByRole('region', { name: '타임라인' })
  // Works in whole seconds from the start. The first press also puts the focus on the editor,
  // which the following keyboard presses depend on.
  const goTo = async (seconds: number) => {
    await editor.press('Home')
    for (let second = 0; second < seconds; second += 1) await page.keyboard.press('Shift+ArrowRight')
  }
  return { page, editor, media, sources, stored, clips, clip, colour, time, goTo }
}

/**
 * Presses in the middle of the target and moves in two parts: half of `dx` with all of `dy`, then
 * the rest in three steps. For `dx` = -60 the pointer passes -30, -40, -50 and -60, so the editor
 * sees a movement and not a single jump.
 */
const drag = async (target: Locator, dx: number, dy = 0) => {
  const { x, y, width, height } = (await target.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 }
  const { mouse } = app.page
  await mouse.move(x + width / 2, y + height / 2)
  await mouse.down()
  await mouse.move(x + width / 2 + dx / 2, y + height / 2 + dy)
  await mouse.move(x + width / 2 + dx, y + height / 2 + dy, { steps: 3 })
  await mouse.up()
}

test('the monitor shows the frame at the play head, and plays to the end', async () => {
  const { page, editor, media, sources, colour, time, goTo } = await openFilm()
  await expect.poll(colour).toBe('red')
  await goTo(1)
  await expect.poll(colour).toBe('red green blue')
  // One frame before second 1 still belongs to the red second, so this checks the boundary to the
  // exact frame.
  await page.keyboard.press('ArrowLeft')
  await expect.poll(colour).toBe('red')
  await goTo(2)
  await expect.poll(colour).toBe('blue')
  // Press the keys inside the page: on a busy PC the film would have ended before a key from the test arrives.
  await editor.evaluate(async (element) => {
    // A constructed event does not bubble unless told to, and a listener above the element would
    // miss it.
    const press = (key: string) => element.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
    press(' ')
    while (!element.querySelector('output')?.textContent?.startsWith('00:00:03'))
      await new Promise(requestAnimationFrame)
    press('k')
  })
  // The film was paused in second 3, which is second 2 of the cold clip: lime.
  await expect.poll(colour).toBe('green')
  await page.keyboard.press('l')
  // The end is where c2 ends: it starts at 2 and lasts from 1 to 3 in its media, so 2 + 2 = 4
  // seconds.
  await expect.poll(time).toBe('00:00:04:00')
  await app.button('재생').waitFor()

  // A minimised window draws no frames, but its sound continues.
  await goTo(3)
  await page.evaluate(() => {
    // Callbacks are dropped from here to the end of the test, as the page is not reloaded. The
    // play head must therefore reach the end without them, and the steps below run without them
    // too.
    window.requestAnimationFrame = () => 0
  })
  await page.keyboard.press('l')
  await expect.poll(time).toBe('00:00:04:00')

  // The media file is replaced by another film with the same name.
  await goTo(0)
  await expect.poll(colour).toBe('red')
  // The film's first second now comes from the cold clip, which begins with white. The new
  // `updatedAt` is what tells the two files apart, since the name in the timeline stays
  // `warm.mp4`. The event below makes the editor ask for its sources again.
  media.warm = media.cold
  sources.warm = { kind: 'video', seconds: 4, audio: true, updatedAt: 2 }
  await app.tell({ type: 'turn.ended', sessionKey: 's1', status: 'done' })
  await expect.poll(colour).toBe('red green blue')

  // If the browser cannot decode the picture, only the sound is played.
  const unknown = path.join(tempFolder(), 'unknown.mp4')
  // The sound comes from the song and the picture from a generated red area. The `mpeg4` encoder
  // writes MPEG-4 Part 2, which Chromium does not decode, while the sound remains playable.
  runFfmpeg('-i', media.song, '-f', 'lavfi', '-i', 'color=red:d=2', '-c:v', 'mpeg4', unknown)
  media.warm = unknown
  sources.warm = { kind: 'video', seconds: 2, audio: true, updatedAt: 3 }
  sources.cold = { kind: null, seconds: null, why: '파일이 너무 커요' }
  await app.tell({ type: 'turn.ended', sessionKey: 's1', status: 'done' })
  await page.getByText('미리보기 없음').waitFor()
  await page.getByText('영상에 그 자리가 비어요 · 파일이 너무 커요: cold.mp4').waitFor()
})

test('clips are moved, trimmed, cut, joined and keyed, by hand and by keys', async () => {
  const { page, editor, stored, clips, clip, time, goTo } = await openFilm()
  const ids = (track: string) => clips(track).map(({ id, at }) => `${id} ${at}`)

  // A clip cannot be dropped on an occupied place, and the editor says why.
  await drag(clip('c2'), -60)
  await page.getByText('다른 클립과 겹쳐서 놓을 수 없어요').waitFor()
  await clip('c2').press('Enter')
  expect(await clip('c2').getAttribute('aria-pressed')).toBe('true')
  await clip('c2').press('Enter')
  // Moves the clip to the other video track at the same time. There it can go one second earlier,
  // to 1, although c1 occupies 0 to 2 on V1. Dragging it back down would put 1 to 3 over c1 and is
  // refused.
  await clip('c2').press('Alt+ArrowUp')
  await expect.poll(() => ids('V2')).toEqual(['c2 2'])
  await page.keyboard.press('Alt+Shift+ArrowLeft') // the clip has kept the focus
  await expect.poll(() => ids('V2')).toEqual(['c2 1'])
  await drag(clip('c2'), 0, 48)
  await page.getByText('다른 클립과 겹쳐서 놓을 수 없어요').waitFor()
  // Two steps back undo the two accepted moves; the refused drags left no step in the history. One
  // step forward then brings back the first move alone, so c2 is on V2 at 2 again.
  await app.button('되돌리기').click()
  await app.button('되돌리기').click()
  await page.keyboard.press('Control+Shift+z') // also after the button, now disabled, has lost the focus
  await expect.poll(() => ids('V2')).toEqual(['c2 2'])
  await app.messageBox().pressSequentially('쓰던 말')
  await clip('c2').focus()
  // Each entry is a key and then what V2 must hold afterwards: undo empties it, redo returns c2,
  // undo empties it again. The draft in the message box makes sure that these keys reach the
  // timeline's history and not that of the text field.
  for (const [key, ...moved] of [['z'], ['y', 'c2 2'], ['z']]) {
    await app.button('프로젝트').click() // a click outside the editor
    await page.keyboard.press(`Control+${key}`)
    await expect.poll(() => ids('V2')).toEqual(moved)
  }
  expect(await app.messageBox().inputValue()).toBe('쓰던 말')

  await clip('c1').dblclick()
  const end = page.getByRole('slider', { name: 'c1 끝' })
  // One second more would let c1 end at 3. Its media is three seconds long, so it is c2, starting
  // at 2, that stands in the way.
  await end.press('Shift+ArrowRight')
  await page.getByText('다른 클립과 겹쳐서 놓을 수 없어요').waitFor()
  await end.press('ArrowLeft')
  // One frame at 25 frames a second is 0.04 seconds, so the end goes from 2 to 1.96. The undo
  // below restores 2, on which the later cut and its neighbours depend.
  await expect.poll(() => clips('V1')[0]).toMatchObject({ out: 1.96 })
  await page.keyboard.press('Control+z')

  // A fade is removed by dragging its handle out of the clip.
  const fade = page.getByRole('slider', { name: 'c1 페이드 인' })
  await fade.press('End')
  await expect.poll(() => clips('V1')[0]).toHaveProperty('transitionIn')
  await fade.hover()
  await page.mouse.down()
  await page.mouse.move(0, 0)
  await page.mouse.up()
  await expect.poll(() => clips('V1')[0]).not.toHaveProperty('transitionIn')

  // With a Korean layout, a key is recognised by its position on the keyboard.
  await goTo(1)
  await app.button('16:9').press('ArrowRight') // goes to the next button, not to the next frame
  expect(await time()).toBe('00:00:01:00')
  await editor.dispatchEvent('keydown', { key: 'ㄴ', code: 'KeyS' })
  // The cut at second 1 keeps the id on the left part and gives the right part a new one. That
  // makes c2 the third clip of the track, hence the index 2 below.
  await expect.poll(() => ids('V1')).toEqual(['c1 0', 'c1-2 1', 'c2 2'])
  await clip('c2').click()
  // The second click of the pair must not take the new dissolve out again, although the button for
  // removing it appears as soon as the first click has worked.
  await app.button('앞 클립과 디졸브').dblclick()
  await expect.poll(() => clips('V1')[2]).toMatchObject({ transitionIn: { kind: 'dissolve', seconds: 1 } })
  await app.button('디졸브 빼기').waitFor()

  await clip('t1').click()
  await app.button('재생 위치에 키 넣기').click()
  await page.keyboard.press('ArrowRight')
  await app.button('재생 위치에 키 넣기').click()
  // Key times count from the start of the clip. The play head is at 1 and the title starts at 0.4,
  // so the first key is at 0.6 and the one a frame later at 0.64.
  await expect.poll(() => clips('T1')[0]).toMatchObject({ keys: [{ t: 0.6, y: 0.9 }, { t: 0.64 }] })
  await editor.press('Delete')
  await expect.poll(() => ids('T1')).toEqual([])
  // `FILM` was given as version 1; the edits have stored it as version 2.
  expect(stored().version).toBe(2)
})

test('a finger that has just selected a clip can drag its edge at once', async () => {
  const page = await openTimelines(app)
  const clip = app.button(/^c2 · /)
  // Touch points are given in coordinates of the visible area, so the clip must be in view before
  // it is measured. The box is measured once and used for both touches.
  await clip.scrollIntoViewIfNeeded()
  const { x, y, width, height } = (await clip.boundingBox()) ?? expect.fail()
  const edge = page.getByRole('slider', { name: 'c2 끝' })
  const devtools = await page.context().newCDPSession(page)
  const now = Date.now() / 1000
  /** With its own times, so that the finger is quick on a busy machine too. */
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', seconds: number, fromEdge?: number) =>
    devtools.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: fromEdge === undefined ? [] : [{ x: x + width + fromEdge, y: y + height / 2 }],
      timestamp: now + seconds,
    })
  // A tap 12 pixels inside the right edge selects the clip, which brings out the slider for the
  // edge. The second touch begins 0.25 seconds after the first has ended, one pixel inside the
  // edge, and pulls 49 pixels to the left. It must shorten the clip and not count as another tap.
  await touch('touchStart', 0, -12)
  await touch('touchEnd', 0.05)
  await edge.waitFor()
  const end = Number(await edge.getAttribute('aria-valuenow'))
  await touch('touchStart', 0.3, -1)
  await touch('touchMove', 0.4, -50)
  await touch('touchEnd', 0.5)
  await expect.poll(async () => Number(await edge.getAttribute('aria-valuenow'))).toBeLessThan(end)
})

test('an edit that waits for a lost line stays on screen, and the next window saves it', async () => {
  const { page, clip, clips, editor } = await openFilm()
  // Kept so that the connection can be restored after the reload.
  const save = app.answers['work.save']
  app.answers['work.save'] = () => Promise.reject(new Error(NOT_REACHED))
  await clip('t1').click()
  await editor.press('Delete')
  await clip('t1').waitFor({ state: 'detached' })
  await app.button('만들기').click()
  await editor.waitFor({ state: 'detached' })
  await app.button('편집').click()
  await clip('c1').waitFor()
  // The editor was closed and built anew in between, so the unsaved deletion must live outside it.
  expect(await clip('t1').count()).toBe(0)

  await app.button('만들기').click()
  await editor.waitFor({ state: 'detached' })
  await page.reload()
  // The stored file still has the title, which proves that the save in the new page below is the
  // first to succeed.
  expect(clips('T1')).toHaveLength(1)
  if (save) app.answers['work.save'] = save
  await app.button('가게').click()
  await app.button(/^메뉴( |$)/).click()
  await page.getByRole('tab', { name: 'VideoPelmoria' }).click()
  await expect.poll(() => clips('T1')).toEqual([])
  // The deletion can still be undone, although it was made before the reload.
  await app.button('되돌리기').click()
  await expect.poll(() => clips('T1')).toHaveLength(1)
})

test('the emoji that a film will lack are named where it is exported', async () => {
  // The same emoji occurs in two warnings, but the message names it once, in the order of first
  // appearance.
  const warnings = ['☕', '🥐', '☕'].map((emoji) => ({ where: '', message: '', emoji: [emoji] }))
  const check = { name: '', errors: [], warnings, sources: {}, spans: [], frames: 0, seconds: 0 }
  const page = await openTimelines(app, {}, { 'timeline.check': () => check })
  await page.getByText('이모지는 영상에서 빠져요 · ☕ 🥐', { exact: false }).waitFor()
})

test('what is typed on in a begun message after a press on the player cuts no clip', async () => {
  const page = await openTimelines(app)
  await app.messageBox().fill('이 장면')
  await app.button('끝으로').click()
  for (const name of ['한 프레임 앞', '확대', /^클립 목록/]) await app.button(name).click()
  // In the editor this key cuts at the play head. The presses on the player's buttons must not
  // leave it there while a message has been begun.
  await page.keyboard.type('s')
  expect(await app.messageBox().inputValue()).toBe('이 장면s')
  expect(app.called('work.save')).toEqual([])
})

test('a changed timeline brings its editor forward, but not against a choice just made', async () => {
  // Both lists start empty and are filled later in place, so the answers must keep reading these
  // same arrays.
  const files: WorkFile[] = []
  const graphs: GraphEntry[] = []
  const page = await app.openConversation({
    ...withGraphs({ graphs }),
    ...withTimelines({ files, sources: {} }),
  })
  const tellChange = () => app.tell({ type: 'work.changed', sessionKey: 's1', kind: 'timeline' })
  const editor = page.getByRole('region', { name: '타임라인', exact: true })
  expect(await page.getByRole('tab', { name: 'VideoPelmoria' }).count()).toBe(0)

  files.push(timelineFile('film.json', FILM))
  await tellChange()
  await editor.waitFor()
  // Fixes what `Date` reports, while timers go on running. The moment since a choice or a save is
  // thus set by the test and not by the speed of the machine.
  const pass = (ms: number) => page.clock.setFixedTime(start + ms)
  const start = Date.now()
  await pass(0)
  await app.button('만들기').click()
  await editor.waitFor({ state: 'detached' })
  // No time has passed since the person chose the other tab, so the change must not take them away
  // from it.
  await tellChange()
  await page.getByText('아직 영상 그래프가 없어요.').waitFor()
  graphs.push(graphEntry('story', GRAPHS.story))
  await app.tell({ type: 'image.changed', sessionKey: 's1' })
  await page.locator('[data-rail-tab] li button[aria-expanded]').first().click()
  const shot = page.locator('[data-rail-tab] textarea').first()
  await shot.focus()
  // For a moment after a save, the editor takes any change for its own. Wait until that is over.
  await pass(2100)
  await tellChange()
  await shot.pressSequentially('빵') // A change does not close the field in which the person types either.
  await shot.blur()
  await tellChange()
  await editor.waitFor()
  // A new timeline opens only after the person has left the editor. Switching to another window is not enough.
  await editor.focus()
  await page.evaluate(() => {
    // Imitates another window in front: the document reports no focus, but the editor remains its
    // active element.
    document.hasFocus = () => false
  })
  files.push(timelineFile('other.json', FILM, 2))
  await tellChange()
  const choice = page.getByLabel('타임라인 고르기')
  expect(await choice.inputValue()).toBe('film.json')
  // Now the focus really leaves the editor, and the same event that had no effect before opens the
  // new timeline.
  await app.messageBox().focus()
  await tellChange()
  await expect.poll(() => choice.inputValue()).toBe('other.json')
  await choice.press('ArrowDown')
  await expect.poll(() => choice.inputValue()).toBe('film.json')
  // Opening the other file must not rebuild the selection box, or the next arrow key would go
  // nowhere.
  expect(await choice.evaluate((element) => element === document.activeElement)).toBe(true)
})
