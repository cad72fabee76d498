// Desktop control as an agent and the approval check see it, on the scripted control program.
import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js'
import type { Fields } from '@pelmoria/contract'
import type { LeaseRefusal } from '@pelmoria/engine'
import { connectTo } from '@pelmoria/engine/testing/tool-client'
import { startAgentDesktop } from '@pelmoria/stand-ins/agent-desktop'
import { expect, onTestFinished, test } from 'vitest'
import { AgentDesktopUpstream } from './agent-desktop-upstream'
import { DesktopControl } from './desktop-control'
import { LEASE_REFUSALS, NOTES, REFUSALS } from './texts'

/**
 * The process id that stands for this application. `selfPids` reports it, so whatever has it must
 * be refused as our own.
 */
const OWN_PID = 70
const NOTES_APP = { key: 'app:com.example.notes', label: '메모' }
const MESSENGER = { key: 'app:com.example.messenger', label: '메신저' }
// The refs of the two snapshots that every test begins with.
const [FIELD, SAVE, DELETE, PASSWORD, PASTE] = ['@s1:e2', '@s1:e3', '@s1:e4', '@s2:e2', '@s2:e3']

/**
 * Builds the input of the batch command. A step without fields loses its `args` in the JSON,
 * because `JSON.stringify` drops undefined values.
 */
const batch = (...steps: [string, Fields?][]) => ({
  commands_json: JSON.stringify(steps.map(([command, args]) => ({ command, args }))),
})

/** Beside the scripted applications: our browser, the person's browser of the same name, and a terminal. */
const setUp = async () => {
  const program = await startAgentDesktop()
  const { desktop } = program
  // Two applications share the name Chromium, so only the process id tells ours from the person's.
  desktop.apps.push(
    { name: 'Chromium', pid: 71 },
    { name: 'Chromium', pid: OWN_PID },
    { name: 'Konsole', pid: 72 },
  )
  const browser = { app_name: 'Chromium', title: 'Chromium', elements: [{ role: 'button' }] }
  // Our window covers x from 600 to 750 and y from 400 to 550, so the point 650,450 in the tests
  // below lies inside it.
  desktop.windows.push(
    { ...browser, id: 'w-71', pid: 71 },
    { ...browser, id: 'w-70', pid: OWN_PID, bounds: { x: 600, y: 400, width: 150, height: 150 } },
  )
  const up = new AgentDesktopUpstream(program.bin)
  onTestFinished(() => up.close().then(program.close))

  // The hooks below read these on each call, so a test can change them after the set-up.
  const state = { secret: false, refusal: null as LeaseRefusal | null, band: Promise.resolve() }
  // One log for the lease and for the named applications, so that the tests can check their order.
  const steps: string[] = []
  const control = new DesktopControl(up, {
    selfPids: async () => new Set([OWN_PID]),
    onActing: (_, app) => steps.push(app),
    bandShown: () => state.band,
    secretOnClipboard: () => state.secret,
    platform: 'linux',
  })
  // There is no server to hand out until `start` has resolved.
  expect(control.mcpFor('a')).toBeUndefined()
  await control.start()
  // `begin` and `end` take the lease and give it back. A value other than null from `begin`
  // refuses the call.
  const server = await control.mcpFor('a', {
    begin: () => {
      steps.push('begin')
      return state.refusal
    },
    end: () => steps.push('end'),
  })
  const agent = await connectTo(server as NonNullable<typeof server>)

  /** The text of a failure, or "done". */
  const call = async (command: string, input: Fields = {}) => {
    const result = (await agent.callTool({ name: `desktop_${command}`, arguments: input })) as CallToolResult
    return result.isError ? result.content.find((block) => block.type === 'text')?.text : 'done'
  }
  // Asks what a call would act on, as the approval check does, without running it. The name
  // carries the full MCP prefix here, unlike in `call`. When no target can be told, the refusal's
  // message is returned.
  const targets = async (command: string, input: Fields = {}) => {
    const found = await control.targets('a', `mcp__pelmoria-desktop__desktop_${command}`, input)
    return found.ok ? found.targets : found.message
  }
  // Moves the focus directly on the scripted desktop, past the agent's tools, as if the person had
  // done it.
  const focus = (id: string) => desktop.run('focus_window', { window_id: id })
  // Only what reached the program is in `calls`, so an empty list proves that a command was
  // stopped before it.
  const ran = (command: string) => program.calls.filter((one) => one.command === command)
  // The order matters: the first snapshot becomes `s1` and the second `s2`, on which the refs
  // above rely. The next ones in a test are `s3` and `s4`.
  for (const app of ['메모', '메신저']) await call('snapshot', { app })
  return { program, desktop, control, agent, state, steps, call, targets, focus, ran }
}

test('what a call would act on, and which calls ask every time', async () => {
  const { targets } = await setUp()
  // `toEqual` ignores undefined properties, so leaving out the note expects a target without one.
  const once = (target: object, note?: string) => ({ ...target, once: true, note })
  const system = (area: string, label: string) => ({ key: `system:${area}`, label })
  // For "select" the chosen value is judged, not the element: "Sender" on the delete button
  // passes, while "Send" asks every time even with a zero-width space inside. An element that is
  // not in its snapshot also asks every time. Names of applications match regardless of case and
  // outer spaces, and a point may have spaces and fractions.
  const cases: [string, Fields, object[]][] = [
    ['click', { ref_id: SAVE }, [NOTES_APP]],
    ['click', { ref_id: DELETE }, [once(NOTES_APP, "'삭제' — 되돌리기 어려운 동작이라 매번 물어요")]],
    ['click', { ref_id: '@s1:e99' }, [once(NOTES_APP, NOTES.danger('알 수 없는 요소'))]],
    ['select', { ref_id: SAVE, value: 'Se\u200bnd' }, [once(NOTES_APP, NOTES.danger('Se\u200bnd'))]],
    ['select', { ref_id: DELETE, value: 'Sender' }, [NOTES_APP]],
    ['drag', { from: FIELD, to: PASSWORD }, [NOTES_APP, MESSENGER]],
    ['press', { combo: 'tab' }, [NOTES_APP]],
    ['press', { combo: 'ctrl+v', app: ' COM.EXAMPLE.NOTES ' }, [NOTES_APP]],
    ['press', { combo: 'Alt+F4', window_id: 'w-2' }, [once(MESSENGER, NOTES.key('Alt+F4'))]],
    ['key_down', { combo: 'shift' }, [NOTES_APP]],
    ['close_app', { app: '메모', force: true }, [once(NOTES_APP, NOTES.force)]],
    [
      'press',
      { combo: 'up', app: 'konsole' },
      [once({ key: 'app:konsole', label: 'Konsole' }, NOTES.terminal)],
    ],
    ['snapshot', { app: 'konsole' }, [{ key: 'app:konsole', label: 'Konsole' }]],
    ['launch', { app: 'Paint', args: [] }, [{ key: 'app:paint', label: 'Paint' }]],
    ['launch', { app: 'Paint', args: ['a.png'] }, [once({ key: 'app:paint', label: 'Paint' })]],
    ['focus_window', { title: ' 로그 ' }, [MESSENGER]],
    ['mouse_click', { xy: ' 100 , 100.5' }, [NOTES_APP]],
    ['mouse_wheel', { x: 700, y: 100 }, [system('screen', '화면')]],
    [
      'screenshot',
      { app: '메모', output_path: '/a.png' },
      [NOTES_APP, once(system('files', '이 PC의 파일'))],
    ],
    ['clipboard_clear', { app: '메모' }, [NOTES_APP, system('clipboard', '클립보드')]],
    ['press', { combo: 'tab', ref_id: PASSWORD }, [NOTES_APP]], // the tool has no field for a ref
    [
      'notification_action',
      { action: 'Delete' },
      [once(system('notifications', '알림 센터'), NOTES.danger('Delete'))],
    ],
    ['trace_export', {}, [system('agent-desktop', 'agent-desktop 설정')]],
    ['unheard_of', {}, []],
    [
      'batch',
      batch(['click', { ref_id: SAVE }], ['click', { ref_id: DELETE }]),
      [once(NOTES_APP, NOTES.danger('삭제'))],
    ],
  ]
  // In the last row both steps of the batch act on one application. It is listed once, with the
  // stricter mark of the delete step.
  for (const [command, input, expected] of cases) {
    expect(await targets(command, input), JSON.stringify([command, input])).toEqual(expected)
  }
})

test('a refused call never reaches the program, and gives the lease back', async () => {
  const { call, ran, steps } = await setUp()
  // A name of only spaces counts as no target. `1e3,5` is refused although JavaScript would read
  // 1e3 as 1000. Steps of a batch write their commands with hyphens, and neither an empty batch
  // nor one inside another is accepted.
  const cases: [string, Fields, string][] = [
    ['type', { ref_id: 'e2' }, REFUSALS.badRef('e2')],
    ['click', { ref_id: '@other:e2' }, REFUSALS.unknownRef('@other:e2')],
    ['type', { ref_id: '@s1:e99' }, REFUSALS.unknownRef('@s1:e99')],
    ['set_value', { ref_id: PASSWORD }, REFUSALS.secure],
    ['click', { ref_id: PASTE }, REFUSALS.secureFocused],
    ['press', { combo: 'Shift + A' }, REFUSALS.useType],
    ['key_down', { combo: 'space' }, REFUSALS.useType],
    ['press', { combo: 'shift+insert', app: '메신저' }, REFUSALS.secureFocused],
    ['press', { combo: 'insert', app: '메신저' }, REFUSALS.secureFocused],
    ['key_down', { combo: 'cmd+v', app: '메신저' }, REFUSALS.secureFocused],
    ['press', { combo: 'ctrl+v', app: 'Paint' }, REFUSALS.focusUnknown],
    ['press', { combo: 'ctrl+v', app: 'Konsole' }, REFUSALS.focusUnknown],
    ['move_window', { window_id: 'w-9' }, REFUSALS.noWindow('w-9')],
    ['focus_window', { title: ' 없음' }, REFUSALS.noTitle(' 없음')],
    ['mouse_click', { xy: '1e3,5' }, REFUSALS.badPoint('1e3,5')],
    ['mouse_click', { xy: '650,450' }, REFUSALS.self], // our own window is at this point too
    ['screenshot', { screen: 0 }, REFUSALS.self],
    ['launch', { app: 'Pelmoria Next' }, REFUSALS.self],
    ['close_app', { app: 'chromium' }, REFUSALS.self],
    ['move_window', { window_id: 'w-70' }, REFUSALS.self],
    ['batch', batch(), REFUSALS.badBatch],
    ['batch', batch(['batch']), REFUSALS.badBatch],
    ['batch', batch(['key-down', { app: ' ' }]), REFUSALS.batchUnnamed('key-down')],
    ['batch', batch(['key-down', { app: '메모', combo: 'a' }]), REFUSALS.batchTyping],
    ['batch', batch(['press', { combo: 'tab', title: 'x' }]), REFUSALS.strayField('press', 'title')],
    ['batch', batch(['press', { combo: 'tab', ref_id: SAVE }]), REFUSALS.strayField('press', 'ref_id')],
    ['batch', batch(['click', { ref_id: PASTE }]), REFUSALS.batchTyping],
    ['batch', batch(['screenshot', { screen: 0 }]), REFUSALS.batchScreen],
    ['batch', batch(['type', { ref_id: PASSWORD }]), REFUSALS.secure],
  ]
  for (const [command, input, message] of cases) {
    expect([await call(command, input), ran(command)], JSON.stringify([command, input])).toEqual([
      message,
      [],
    ])
  }
  // Matches only pairs of `begin` and `end`. A lease that was kept, or an application that was
  // named, would break the pattern. The number of pairs is not checked.
  expect(steps.join(' ')).toMatch(/^(begin end ?)+$/)
})

test('only acting calls wait for the band, take the lease and name their application; physical input goes to the headed instance', async () => {
  const { call, desktop, program, ran, state, steps } = await setUp()
  // The executor of the promise runs at once, so `showBand` is the real resolver before the first
  // call.
  let showBand = () => {}
  state.band = new Promise((resolve) => {
    showBand = resolve
  })
  // Not awaited, because the call hangs until `showBand` runs.
  const typed = call('type', { ref_id: FIELD, text: '우유' })
  await call('get', { ref_id: FIELD })
  // The reading call has finished while the typing one still waits: the lease is taken before the
  // wait, and the application is named after it.
  expect(steps).toEqual(['begin'])
  showBand()
  await typed
  expect(desktop.windows[0]?.elements?.[0]?.value).toBe('우유')
  await call('batch', batch(['get', { ref_id: FIELD }], ['mouse-click', { xy: '900,200' }]))
  expect(steps).toEqual(['begin', '메모', 'end', 'begin', '메모', 'end'])
  // One physical step sends the whole batch to the headed instance. On Linux "type" is not
  // physical, so it stayed on the plain one.
  expect(program.calls.filter(({ headed }) => headed).map(({ command }) => command)).toEqual(['batch'])

  state.refusal = 'busy'
  expect([await call('click', { ref_id: SAVE }), ran('click')]).toEqual([LEASE_REFUSALS.busy, []])
  expect(await call('get', { ref_id: FIELD })).toBe('done')
  // The six entries from before are skipped. The refused click adds a `begin` without an `end`,
  // and the reading call adds nothing.
  expect(steps.slice(6)).toEqual(['begin'])
})

test("the person's browser is reached by its window, and a result that shows ours is withheld", async () => {
  const { call, focus, program, targets } = await setUp()
  expect(await call('snapshot', { window_id: 'w-71' })).toBe('done')
  expect(await call('click', { ref_id: '@s3:e2' })).toBe('done')
  // The answer gives only a name that both browsers share. It passes because the call itself named
  // the person's window.
  program.answers.find = () => ({ snapshot_id: 'theirs', app: 'Chromium' })
  expect(await call('find', { window_id: 'w-71' })).toBe('done')

  // The call asks for another application, but the answer shows our window. The result is judged
  // too, and the snapshot is not remembered, so its refs stay unknown.
  program.answers.snapshot = () => ({ snapshot_id: 'ours', window: { id: 'w-70' } })
  expect(await call('snapshot', { app: '메모' })).toBe(REFUSALS.self)
  expect(await targets('click', { ref_id: '@ours:e1' })).toBe(REFUSALS.unknownRef('@ours:e1'))
  // With our own window in front, a key press that names no target has nothing that it may act on.
  focus('w-70')
  expect(await call('press', { combo: 'tab' })).toBe(REFUSALS.noTarget('press'))
})

test('the snapshots of a batch are remembered, each with its own application', async () => {
  const { call, targets } = await setUp()
  await call('batch', batch(['snapshot', { app: '메신저' }], ['find', { app: '메모', name: '저장' }]))
  // `s3` belongs to the messenger, where `e2` is the password field, and `s4` to the notes. Mixing
  // up the two steps would give other answers.
  expect(await targets('type', { ref_id: '@s3:e2' })).toBe(REFUSALS.secure)
  expect(await targets('click', { ref_id: '@s4:e1' })).toEqual([NOTES_APP])
})

test('a secret on the clipboard can be neither read nor pasted', async () => {
  const { call, state } = await setUp()
  const calls: [string, Fields][] = [
    ['clipboard_get', {}],
    ['batch', batch(['clipboard-get'])],
    ['press', { combo: 'ctrl+v', app: '메모' }],
  ]
  // The same calls first succeed, so the later refusals can come only from the secret.
  for (const [command, input] of calls) expect(await call(command, input)).toBe('done')
  state.secret = true
  // Added only now, because this click is refused without a secret too, for the password field.
  // With one, the clipboard is the reason given.
  calls.push(['click', { ref_id: PASTE }])
  for (const [command, input] of calls) expect(await call(command, input)).toBe(REFUSALS.secretClipboard)
})

test('keys that were approved for one application do not go to another that has come to the front', async () => {
  const { call, control, focus, ran, targets } = await setUp()
  // Asking for the targets records the approval for this input. The call below has the same fields
  // in another order and must still be matched with it.
  expect(await targets('press', { extra: 1, combo: 'tab' })).toEqual([NOTES_APP])
  focus('w-2')
  expect(await call('press', { combo: 'tab', extra: 1 })).toBe(REFUSALS.notApproved('메신저'))
  expect(ran('press')).toEqual([])

  expect(await call('press', { combo: 'escape' })).toBe('done') // no approval is recorded for this call
  control.turnEnded('a')
  expect(await call('press', { combo: 'tab' })).toBe('done')
})

test('a listing that fails stops the calls that need it, but never undoes one that has run', async () => {
  const { call, program, ran, targets } = await setUp()
  // The windows can be listed until the snapshot runs and not after it, so the failure strikes
  // when the command has already been carried out.
  program.answers.snapshot = () => {
    program.answers.list_windows = () => Promise.reject(new Error('no permission'))
  }
  expect(await call('snapshot', { app: '메모' })).toBe('done')
  expect(await targets('click', { ref_id: '@s3:e3' })).toEqual([NOTES_APP])
  // The ref already tells the application, so this click gets by without the list of windows.
  expect(await call('click', { ref_id: '@s3:e3' })).toBe('done')

  // A bare point needs the list to tell which window lies under it, so the click must not reach
  // the program.
  expect([await call('mouse_click', { xy: '650,450' }), ran('mouse_click')]).toEqual([
    expect.stringContaining('no permission'),
    [],
  ])
  expect(await targets('mouse_click', { xy: '650,450' })).toContain('no permission')
})
