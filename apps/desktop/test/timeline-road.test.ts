// A film in the started application: from a graph to a timeline, by hand and by the agent, to a file.
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { FlowGraph, FlowNode, Timeline, ValueType } from '@pelmoria/contract'
import { shownColors, writeClip, writeSound } from '@pelmoria/engine/testing/clips'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import iconv from 'iconv-lite'
import { expect } from 'vitest'
import { openWithAgent } from './support/agent-application'
import { APPLICATION_NEEDS } from './support/started-application'
import { SCREEN_NEEDS } from './support/virtual-screen'

const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS, 'ffmpeg')

const node = (id: string, kind: FlowNode['kind'], params: object = {}): FlowNode => ({
  id,
  kind,
  where: 'local',
  params: { ...params },
})
const edge = (from: string, to: string, port: string, type: ValueType = 'video') => ({ from, to, port, type })

/** Joins two seconds of a longer recording and a clip with a voice under it. */
const GRAPH: FlowGraph = {
  title: '새벽 빵집',
  nodes: [
    node('raw', 'video_input', { path: 'clips/raw.mp4' }),
    node('shop', 'video_input', { path: 'clips/shop.mp4' }),
    node('voice', 'audio_input', { path: 'clips/voice.wav' }),
    node('part', 'trim', { start: 1, seconds: 2 }),
    node('scene', 'add_audio'),
    node('cut', 'concat'),
    node('film', 'video_output', { name: '새벽' }),
  ],
  edges: [
    edge('raw', 'part', 'video'),
    edge('shop', 'scene', 'video'),
    edge('voice', 'scene', 'audio', 'audio'),
    edge('part', 'cut', 'video'),
    edge('scene', 'cut', 'video'),
    edge('cut', 'film', 'video'),
  ],
}

/** A command with which the agent changes the timeline. */
const change = (script: string) => ({
  tool: 'Bash',
  input: {
    command: `node -e "const fs = require('fs'), file = '.pelmoria/timelines/film.json', film = JSON.parse(fs.readFileSync(file))
${script}
fs.writeFileSync(file, JSON.stringify(film))"`,
  },
})
const TITLE = "{ id: 't1', text: '새벽 빵집', at: 0, duration: 2 }"

test('a graph becomes a timeline, which the person and the agent cut, and the newer export wins', async () => {
  const home = tempFolder()
  const folder = path.join(home, 'pelmoria')
  const at = (name: string) => path.join(folder, name)
  mkdirSync(at('clips'), { recursive: true })
  mkdirSync(at('.pelmoria/image'), { recursive: true })
  writeClip(at('clips/raw.mp4'), ['white', 'red', 'lime', 'white', 'white'], { pitch: 440 })
  writeClip(at('clips/shop.mp4'), ['blue', 'white', 'white'])
  writeSound(at('clips/voice.wav'), 220, 3)
  writeFileSync(at('.pelmoria/image/film.json'), JSON.stringify(GRAPH))
  const cue = (number: number, from: string, to: string, text: string) =>
    `${number}\n00:00:0${from} --> 00:00:0${to}\n${text}\n\n`
  const srt = cue(1, '0,000', '1,000', '똠방각하') + cue(2, '1,000', '2,000', '어서 오세요')
  writeFileSync(at('clips/kr.srt'), iconv.encode(srt, 'cp949'))

  const { page, button } = await openWithAgent(home, {
    '제목을 넣어 줘': [
      change(`film.version = 2; film.tracks.push({ id: 'T1', kind: 'text', clips: [${TITLE}] })`),
      '넣었어요',
    ],
    '길게 해 줘': [change("film.tracks.find(({ id }) => id === 'T1').clips[0].duration = 120"), '늘렸어요'],
    '짧게 내보내 줘': [
      change(
        "film.tracks.find(({ id }) => id === 'T1').clips[0].duration = 2; film.export = { quality: 'draft' }",
      ),
      { tool: 'mcp__pelmoria-image__video_timeline_export', input: { name: 'film' } },
      '내보내고 있어요',
    ],
  })
  const say = async (text: string, answer: string) => {
    await page.getByRole('textbox', { name: '메시지 입력' }).fill(text)
    await page.keyboard.press('Enter')
    await page.getByText(answer, { exact: true }).waitFor()
  }
  await page.evaluate("pelmoria.call('apps.install', { id: 'video' })")
  await page.evaluate("pelmoria.call('approval.setMode', { mode: 'all' })")
  await page.getByRole('tab', { name: 'VideoPelmoria' }).click()
  await button(/^실행/).click()
  await page.getByText('완료 · $0.000').first().waitFor()
  await button('타임라인으로 옮기기').click()
  await page.getByText('새 타임라인을 만들었어요 · film.json').waitFor()
  expect(await page.getByText(/^AI가 클립/).count()).toBe(0)

  const stored = (): Timeline => JSON.parse(readFileSync(at('.pelmoria/timelines/film.json'), 'utf8'))
  const clips = (track: string) => stored().tracks.find(({ id }) => id === track)?.clips ?? []
  expect(stored().media).toEqual({ raw: { file: 'clips/raw.mp4' }, scene: { graph: 'film', node: 'scene' } })
  const editor = page.getByRole('region', { name: '타임라인' })
  const clip = (id: string) => button(new RegExp(`^${id} · `))
  const places = (track: string) => clips(track).map((one) => [one.id, one.at, 'out' in one && one.out])

  await clip('c2').click()
  while (places('V1')[1]?.[2] !== 3) {
    const before = places('V1')[1]?.[2]
    await page.getByRole('slider', { name: 'c2 끝' }).press('ArrowLeft')
    await expect.poll(() => places('V1')[1]?.[2]).not.toBe(before)
  }
  await clip('c2').press('Alt+Shift+ArrowRight')
  await expect.poll(() => places('V1')[1]).toEqual(['c2', 3, 3])
  await button('되돌리기').click()
  await clip('c2').click()
  await editor.press('Home')
  await editor.press('Shift+ArrowRight')
  await editor.press('s')
  await expect
    .poll(() => places('V1'))
    .toEqual([
      ['c1', 0, 2],
      ['c1-2', 1, 3],
      ['c2', 2, 3],
    ])
  await clip('c1-2').click()
  await button('앞 클립과 디졸브').click()
  await button('디졸브 빼기').waitFor()

  await say('제목을 넣어 줘', '넣었어요')
  await page.getByText('AI가 클립 1개를 바꿨어요').waitFor()
  await clip('t1').click()
  await button('재생 위치에 키 넣기').click()
  await expect.poll(() => clips('T1')[0]).toMatchObject({ keys: [{ t: 1 }] })

  await button('자막 가져오기').click()
  await button('clips/kr.srt').click()
  await page.getByText('자막 2개를 넣었어요').waitFor()
  await expect.poll(() => clips('S1')).toMatchObject([{ text: '똠방각하' }, { text: '어서 오세요' }])
  await button('되돌리기').click()
  await expect.poll(() => clips('S1')).toEqual([])
  await button('다시하기').click()
  await expect.poll(() => clips('S1')).toHaveLength(2)

  const video = page.getByRole('img', { name: 'Program 미리보기' }).locator('video').first()
  await editor.press('Home')
  await expect.poll(() => video.evaluate(({ readyState }: HTMLVideoElement) => readyState)).toBe(4)
  await editor.press(' ')
  await expect.poll(() => page.getByLabel('재생 위치 시간').textContent()).toBe('00:00:05:00')
  await button('실제 프레임 보기').click()
  await page.getByRole('img', { name: /^실제 프레임 · / }).waitFor()

  // The agent's short export replaces the person's long one, which is still running.
  await say('길게 해 줘', '늘렸어요')
  await page.getByText('총 120초').waitFor()
  await button('내보내기').click()
  await page.getByText(/^내보내는 중 · [1-9]/).waitFor()
  await say('짧게 내보내 줘', '내보내고 있어요')
  await page.getByText('내보냈어요 · .pelmoria/timelines/exports/film-1.mp4 · 자막 · .pelmoria/').waitFor()
  await page.getByRole('button', { name: '폴더에서 보기' }).waitFor()
  expect(readdirSync(at('.pelmoria/timelines/exports')).sort()).toEqual(['film-1.mp4', 'film-1.srt'])
  const colours = shownColors(at('.pelmoria/timelines/exports/film-1.mp4'))
  expect([colours[0]?.[0], colours.at(-1)?.[0]]).toEqual(['red', 'white'])
  expect(colours.reduce((sum, [, frames]) => sum + frames, 0)).toBe(150)
})
