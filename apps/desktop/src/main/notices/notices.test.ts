import path from 'node:path'
import type { Approval, WaitNotice } from '@pelmoria/contract'
import type { EngineWorld } from '@pelmoria/engine'
import { ScriptedAgent } from '@pelmoria/engine/testing/scripted-agent'
import '@pelmoria/engine' // the start reads it later, which here would count as the time of a test
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { expect, onTestFinished, test } from 'vitest'
import { RecordingPlatform, type RecordingWindow } from '../../../test/support/recording-platform'
import { Shell } from '../shell'
import { startUp } from '../start-up'
import { createWindow } from '../windows/main-window'
import { startNotices } from './notices'

const open = async (background = false) => {
  const platform = new RecordingPlatform(tempFolder())
  const shell = new Shell(platform, background)
  const notices = startNotices({ platform, win: shell.win, open: shell.open, quiet: background })
  await shell.openFirst(() =>
    createWindow({ platform, tray: { shown: true }, panels: shell.panels, quitting: shell.quitting }),
  )
  const window = platform.windows[0] as RecordingWindow
  const wait = (approvalId: string, sessionKey: string, title = '가게') =>
    notices.waiting({
      approvalId,
      sessionKey,
      projectId: 'shop',
      tool: 'Bash',
      title,
      body: '?',
    } as WaitNotice)
  return { platform, notices, window, wait }
}

test('a notice tells of each approval once, unless the person looks at its conversation', async () => {
  const { platform, window, wait } = await open()
  const titles = () => platform.notices.splice(0).map(({ title }) => title)
  wait('a1', 'project:1', '가'.repeat(61))
  wait('a1', 'project:1')
  expect(titles()).toEqual([`${'가'.repeat(60)}…`])

  await window.focus()
  window.tell('notices:viewing', { sessions: ['project:1', 7, 'a b'] })
  wait('a2', 'project:1', 'on screen')
  wait('a3', 'zun:pc', 'elsewhere')
  window.happens('blur')
  wait('a2', 'project:1', 'seen before')
  wait('a4', 'project:1', 'in the back')
  window.tell('notices:viewing', { sessions: ['zun'] })
  await window.focus()
  wait('a5', 'zun:pc', 'on screen')
  expect(titles()).toEqual(['elsewhere', 'in the back'])
})

test('a press leads to the conversation, and a decision takes the notice back', async () => {
  const { platform, notices, window, wait } = await open()
  wait('a1', 'project:1')
  await window.hide()
  platform.notices[0]?.click?.()
  await expect
    .poll(() => window.pushes)
    .toEqual([{ channel: 'notices:open', args: [{ kind: 'session', key: 'project:1', projectId: 'shop' }] }])
  expect(window).toMatchObject({ visible: true, focused: true })

  let closed = 0
  Object.assign(platform.notices[0] ?? {}, { close: () => closed++ })
  for (const id of ['other', 'a1', 'a1']) {
    notices.onEvent({ type: 'approval.decided', approval: { id } as Approval })
  }
  expect(closed).toBe(1)
})

test('an application that was started in the background stays silent', async () => {
  const { platform, notices, wait } = await open(true)
  wait('a1', 'project:1')
  notices.notify('초기화 쿠폰을 썼어요', '')
  expect(platform.notices).toEqual([])
})

test('an agent that waits for consent reaches the person by a notice', async () => {
  const folder = tempFolder()
  const platform = new RecordingPlatform(folder)
  const shell = new Shell(platform, false)
  onTestFinished(() => shell.quit())
  let ask: Parameters<NonNullable<EngineWorld['startChild']>>[0]['canUseTool'] | undefined
  const world: Partial<EngineWorld> = {
    zunDir: path.join(folder, 'assistant'),
    userConfigDir: path.join(folder, 'login'),
    startChild: ({ canUseTool }) => {
      ask = canUseTool
      return new ScriptedAgent()
    },
  }
  const engine = await startUp({ shell, dataFolder: folder, world })
  await engine?.call('approval.setMode', { mode: 'ask' })
  await engine?.call('zun.send', { text: '안녕' })
  void ask?.('Bash', { command: 'rm -rf menu' })
  await expect.poll(() => platform.notices).toMatchObject([{ title: '타모', body: '승인이 필요해요' }])
})
