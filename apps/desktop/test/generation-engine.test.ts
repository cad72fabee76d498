// The pages of generation on a real engine: a run produces what the canvas showed.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { FlowGraph, FlowNode, MethodName, NodeKindName, ValueType } from '@pelmoria/contract'
import { openEngine } from '@pelmoria/engine/testing/open-engine'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import type { Locator } from 'playwright-core'
import { PNG } from 'pngjs'
import { expect, test, vi } from 'vitest'
import { type Answers, ApplicationPage } from './support/application-page'
import { samplePng } from './support/sample-png'

const app = new ApplicationPage()

const node = (id: string, kind: NodeKindName, params: object): FlowNode => ({
  id,
  kind,
  where: 'local',
  params: { ...params },
})
const edge = (from: string, to: string, port: string, type: ValueType = 'image') => ({ from, to, port, type })

const POSTER: FlowGraph = {
  nodes: [
    node('paper', 'input', { path: 'paper.png' }),
    node('dot', 'input', { path: 'dot.png' }),
    node('stack', 'composite', { layer1: { scale: 0.3 } }),
    node('area', 'mask', {}),
    node('save', 'output', { name: 'poster' }),
  ],
  edges: [
    edge('paper', 'stack', 'base'),
    edge('dot', 'stack', 'layer1'),
    edge('stack', 'area', 'image'),
    edge('stack', 'save', 'image'),
  ],
}

/**
 * The edges of the area that the matching pixels cover (left, right, top, bottom), as fractions of the picture's size.
 */
const extentOf = (png: Buffer, passes: (red: number, green: number, blue: number) => boolean) => {
  const { width, height, data } = PNG.sync.read(png)
  const [xs, ys] = [[] as number[], [] as number[]]
  for (let at = 0; at < width * height; at++) {
    const [red = 0, green = 0, blue = 0] = data.subarray(at * 4, at * 4 + 3)
    if (!passes(red, green, blue)) continue
    xs.push((at % width) / width)
    ys.push(Math.floor(at / width) / height)
  }
  const minAndMax = (values: number[]) => [
    values.reduce((a, b) => Math.min(a, b)),
    values.reduce((a, b) => Math.max(a, b)),
  ]
  return [...minAndMax(xs), ...minAndMax(ys)]
}
const expectNear = (actual: number[], expected: number[]) => {
  for (const [side, share] of actual.entries())
    expect(Math.abs(share - (expected[side] ?? Infinity)), `${actual} ${expected}`).toBeLessThan(0.015)
}

const drag = async (locator: Locator, [fromX, fromY]: number[], [toX, toY]: number[]) => {
  const { x, y, width, height } = (await locator.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 }
  const point = (shareX = 0, shareY = 0) => [x + shareX * width, y + shareY * height] as const
  await app.page.mouse.move(...point(fromX, fromY))
  await app.page.mouse.down()
  await app.page.mouse.move(...point(toX, toY), { steps: 3 })
  await app.page.mouse.up()
}

test('a layer and a mask come out of a run where the canvas showed them', async () => {
  const data = tempFolder()
  const cwd = path.join(data, 'assistant')
  mkdirSync(cwd)
  const white = [255, 255, 255] as const
  const pictures = {
    'paper.png': samplePng({ width: 600, height: 900, sky: [white, white], disc: white }),
    'dot.png': samplePng({ width: 200, height: 100, disc: [0, 0, 200] }),
  }
  for (const [name, picture] of Object.entries(pictures))
    writeFileSync(path.join(cwd, name), Buffer.from(picture, 'base64'))

  const engine = openEngine(data)
  await engine.call('apps.install', { id: 'image' })
  const { key: sessionKey } = await engine.call('zun.history', {})
  await engine.call('image.saveGraph', { sessionKey, name: 'poster', graph: POSTER })
  const methods: MethodName[] = [
    'apps.list',
    'zun.history',
    'image.list',
    'image.read',
    'image.saveGraph',
    'image.estimate',
    'image.run',
  ]
  const answers = Object.fromEntries(
    methods.map((method) => [method, (params: never) => engine.call(method, params)]),
  )
  const page = await app.open(answers as Answers)
  engine.onEvent((event) => void app.tell(event).catch(() => {})) // the page may have closed
  await page.setViewportSize({ width: 1280, height: 1200 })
  await page.getByRole('tab', { name: 'ImagePelmoria' }).click()

  const canvas = page.getByRole('group', { name: '손보기 캔버스' })
  const graph = page.getByRole('group', { name: '노드 그래프' })
  let runsBegun = 0
  const runAndReadResult = async (id: string) => {
    await app.button('저장하고 실행').click()
    runsBegun++
    const run = await vi.waitFor(async () => {
      const { runs } = await engine.call('image.list', { sessionKey, light: true })
      expect(runs).toHaveLength(runsBegun)
      expect(runs[0]).toMatchObject({ status: 'done' })
      return runs[0]
    }, 30_000)
    return readFileSync(path.join(cwd, '.pelmoria/image', String(run?.nodes[id]?.files?.[0])))
  }

  await graph.getByRole('button', { name: /합성 · stack/ }).click()
  await app.button('layer1 옮기기').waitFor()
  await drag(canvas, [0.5, 0.5], [0.7, 0.25])
  await app.button('layer1 크기').press('ArrowUp')
  // Leaves out the handle on the corner, which is of a lighter blue.
  const isBlue = (_: number, green: number, blue: number) => blue > 150 && green < 60
  // `extentOf` throws until the layer has been drawn.
  const shownLayer = await vi.waitFor(async () => extentOf(await canvas.screenshot(), isBlue))
  expectNear(extentOf(await runAndReadResult('stack'), isBlue), shownLayer)

  await graph.getByRole('button', { name: /마스크 · area/ }).click()
  await app.button('타원').click()
  await drag(canvas, [0.2, 0.5], [0.6, 0.9])
  const shownMask = extentOf(await canvas.screenshot(), (red, green) => red > 200 && green < 200)
  expectNear(
    extentOf(await runAndReadResult('area'), (red) => red > 128),
    shownMask,
  )
})
