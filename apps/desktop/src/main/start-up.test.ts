import { EventEmitter } from 'node:events'
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Engine } from '@pelmoria/engine'
import '@pelmoria/engine' // loaded early, or its loading would count as test time
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { expect, onTestFinished, test, vi } from 'vitest'
import { RecordingPlatform, type RecordingWindow } from '../../test/support/recording-platform'
import './assembly'
import { catchStrayErrors } from './failures'
import { Shell } from './shell'
import { startUp } from './start-up'

const start = async (
  prepare: (platform: RecordingPlatform, folder: string) => void = () => {},
  hidden = false,
) => {
  const folder = tempFolder()
  const platform = new RecordingPlatform(folder)
  prepare(platform, folder)
  const shell = new Shell(platform, false, hidden)
  onTestFinished(() => shell.quit())
  const world = { zunDir: path.join(folder, 'assistant'), userConfigDir: path.join(folder, 'login') }
  const engine = await startUp({ shell, dataFolder: folder, world })
  return { shell, engine: engine as Engine, folder, platform, window: platform.windows[0] as RecordingWindow }
}

const captureErrors = () => {
  onTestFinished(() => {
    vi.restoreAllMocks()
    process.exitCode = undefined
  })
  return vi.spyOn(console, 'error').mockImplementation(() => {})
}

test.for([
  { hasTray: true, closed: { visible: false, minimized: false } },
  { hasTray: false, closed: { visible: true, minimized: true } },
])(
  'a closed window comes back for a later start of the application: $hasTray',
  async ({ hasTray, closed }) => {
    const { platform, window } = await start((platform) => {
      platform.hasTray = hasTray
    })
    await window.close()
    expect(window).toMatchObject({ ...closed, destroyed: false })

    platform.secondStart({ version: '9.9.9', exe: '/elsewhere' })
    await vi.waitFor(() => expect(window).toMatchObject({ visible: true, minimized: false, focused: true }))
    expect(platform.windows).toHaveLength(1)
  },
)

test('who closes the window during a recording is told that it goes on, until it ends', async () => {
  const { platform, window } = await start()
  await window.close()
  expect(platform.notices).toEqual([])
  await window.show()
  window.tell('notices:viewing', { recording: true })
  await window.close()
  expect(platform.notices).toMatchObject([{ title: '회의를 계속 녹음하고 있어요' }])

  const close = vi.fn()
  Object.assign(platform.notices[0] ?? {}, { close })
  window.tell('notices:viewing', { recording: false })
  expect(close).toHaveBeenCalledOnce()
})

test('a panel window reaches the engine until the main window closes', async () => {
  const { platform, window } = await start()
  await window.ask('shell:openPanel', 'doc', 's1', '')
  const panel = platform.windows.at(-1) as RecordingWindow
  const call = () => panel.ask('engine:call', { method: 'project.list' })
  expect(await call()).toMatchObject({ result: { projects: [] } })

  await window.close()
  await vi.waitFor(() => expect(panel.destroyed).toBe(true))
  expect(await call()).toEqual({ error: 'unauthorized' })
})

test('later starts that come too early get the window that is on its way', async () => {
  const { platform } = await start((platform) => {
    for (const moment of ['start', 'openWindow'] as const) {
      const original = platform[moment] as (options: never) => unknown
      Object.assign(platform, {
        [moment]: async (options: never) => {
          await Promise.resolve()
          platform.secondStart({})
          return original(options)
        },
      })
    }
  }, true)
  await new Promise(setImmediate)
  expect(platform.windows).toMatchObject([{ options: { hidden: false } }])
})

test('a start that finds the application running touches nothing', async () => {
  const { folder, platform } = await start((platform) => {
    platform.lockIsFree = false
  })
  expect(readdirSync(folder)).toEqual([])
  expect(platform).toMatchObject({ started: undefined, windows: [], questions: [] })
})

test('a start that cannot succeed says why, ends the process and leaves the data as it was', async () => {
  captureErrors()
  const { folder, platform } = await start((_, folder) => {
    writeFileSync(path.join(folder, 'engine.db'), 'no database')
  })
  const file = path.join(folder, 'engine.db')
  expect(platform.questions).toMatchObject([
    { message: 'pelmoria를 시작하지 못했어요', detail: expect.stringContaining(file) },
  ])
  expect(platform).toMatchObject({ windows: [], ended: true })
  expect(process.exitCode).toBe(1)
  expect(readFileSync(file, 'utf8')).toBe('no database')
})

test('a second quit waits for the engine like the first, and the empty window is gone meanwhile', async () => {
  const { platform, engine, window } = await start()
  const { stop } = engine
  let finish = () => {}
  const slow = new Promise<void>((resolve) => {
    finish = resolve
  })
  const stopping = vi.spyOn(engine, 'stop').mockImplementation(() => slow.then(stop))
  platform.pressTray('끝내기')
  platform.pressTray('끝내기')
  const signal = platform.quit()
  await expect.poll(() => window.visible).toBe(false)
  expect(platform.ended).toBe(false)

  finish()
  await signal
  expect(platform.ended).toBe(true)
  expect(stopping).toHaveBeenCalledOnce()
})

test('a stop that fails reaches its caller, and neither the other stops nor the quit', async () => {
  captureErrors()
  const platform = new RecordingPlatform('')
  const shell = new Shell(platform, false)
  const stopped: string[] = []
  shell.onStop(() => {
    throw new Error('stuck')
  })
  shell.onStop(() => stopped.push('next'))
  await expect(shell.stop()).rejects.toThrow('stuck')
  shell.onStop(() => stopped.push('made too late'))
  await shell.quit()
  expect(stopped).toEqual(['next', 'made too late'])
  expect(platform.ended).toBe(true)
})

test('a stray rejection is logged; a stray exception is told once and ends the application in order', async () => {
  const logged = captureErrors()
  const { shell, platform, engine } = await start()
  const stopping = vi.spyOn(engine, 'stop')
  const source = new EventEmitter()
  catchStrayErrors(shell, source)

  source.emit('unhandledRejection', new Error('rejected'))
  expect(logged).toHaveBeenCalledWith(expect.any(String), new Error('rejected'))
  expect(shell.quitting()).toBe(false)

  for (const text of ['first', 'second']) source.emit('uncaughtException', new Error(text))
  await vi.waitFor(() => expect(platform.ended).toBe(true), 5000)
  expect(platform.questions).toMatchObject([{ detail: 'first' }])
  expect(stopping).toHaveBeenCalledOnce()
  expect(process.exitCode).toBe(1)
})
