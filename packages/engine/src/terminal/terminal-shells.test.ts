/*
 * Runs `TerminalShells` against a scripted pseudo-terminal and a fake clock, so batching, waiting
 * and shutdown are tested without a real shell or real delays. `setUp` wires the parts together: a
 * test prints or exits through the latest `pty()`, the shell entry hears it, and the outcome is
 * read from `events`, from views or from the answers of agent tools. The shells' timers run on the
 * fake clock, so a call that waits for one has to be started first and awaited after the clock has
 * advanced.
 */
import { type EngineEvent, TERMINAL_SCROLLBACK_MAX } from '@pelmoria/contract'
import { expect, onTestFinished, test, vi } from 'vitest'
import { FakeClock } from '../../testing/fake-clock'
import { connectTo } from '../../testing/tool-client'
import type { Pty, SpawnPty } from './pty'
import { FLUSH_MS, PENDING_MAX } from './shell-entry'
import { TerminalShells } from './terminal-shells'
import { terminalMcpFor } from './tools'

/**
 * Process 7 is the shell itself: while `foreground` equals `pid`, no program is in front, and
 * tests set it to 8 to put one there. What is written adds up in `typed`.
 */
class ScriptedPty implements Pty {
  readonly pid = 7
  foreground = 7
  program = 'ssh'
  inLineMode = false
  typed = ''
  paused = false
  signals: string[] = []
  endsAt = 'SIGHUP'
  /**
   * Does nothing until the shell entry registers its listener through `onData`, which replaces it.
   * From then on, calling it acts as output of the shell. `exit` works the same way through
   * `onExit`.
   */
  print: (data: string) => void = () => {}
  exit: (end: { exitCode?: number }) => void = () => {}
  constructor(public size: number[]) {}
  onData = (listener: ScriptedPty['print']) => (this.print = listener)
  onExit = (listener: ScriptedPty['exit']) => (this.exit = listener)
  write = (data: string) => (this.typed += data)
  resize = (...size: number[]) => (this.size = size)
  pause = () => (this.paused = true)
  resume = () => (this.paused = false)
  /**
   * Exits within the call if the signal is `endsAt`, and otherwise only records it. With `endsAt`
   * set to SIGKILL it stands for a shell that ignores the hang-up.
   */
  kill(signal = 'SIGHUP') {
    this.signals.push(signal)
    if (signal === this.endsAt) this.exit({ exitCode: 129 })
  }
}

const setUp = ({ withPty = true } = {}) => {
  const clock = new FakeClock()
  const events: EngineEvent[] = []
  const ptys: ScriptedPty[] = []
  // The pty is added to `ptys` before the promise resolves, so a shell that is still starting is
  // listed too.
  const spawnPty: SpawnPty = async (_program, _args, { cols, rows }) => {
    ptys.push(new ScriptedPty([cols, rows]))
    return pty()
  }
  const pty = () => ptys.at(-1) as ScriptedPty
  const shells = new TerminalShells({
    clock,
    emit: (event) => events.push(event),
    ...(withPty && { spawnPty }),
  })
  const open = (slot?: number, key = 'k') => shells.open(key, '/', 80, 24, slot)
  const tools = async () => {
    const agent = await connectTo(await terminalMcpFor(shells, 'k', () => '/'))
    return async (name: string, input = {}) => {
      const { content, isError } = await agent.callTool({ name: `terminal_${name}`, arguments: input })
      return `${isError ? 'error: ' : ''}${(content as { text: string }[])[0]?.text}`
    }
  }
  return { clock, events, ptys, pty, shells, open, tools }
}

test('output goes out in batches, and a second open repeats none of it in later events', async () => {
  const { clock, events, pty, open } = setUp()
  const { id } = await open()
  pty().print('a')
  // The timer starts with `a` and is not restarted by `b`, so both leave as one event. The second
  // open sends `c` itself and cancels its timer.
  await clock.advance(FLUSH_MS - 1)
  pty().print('b')
  await clock.advance(1)
  pty().print('c')
  expect(await open()).toMatchObject({ id, scrollback: 'abc' })
  expect(events).toMatchObject([{ data: 'ab' }, { data: 'c' }])
  expect(clock.waiting).toBe(0)
})

test('a flood waits for each flush, and only its end is kept', async () => {
  const { clock, pty, shells, open } = setUp()
  await open()
  for (const letter of 'abcdefgh') {
    pty().print(letter.repeat(PENDING_MAX))
    expect(pty().paused).toBe(true)
    await clock.advance(FLUSH_MS)
    expect(pty().paused).toBe(false)
  }
  expect(shells.screen('k')?.scrollback).toHaveLength(TERMINAL_SCROLLBACK_MAX)
  // Eight letters of 32,000 characters each are printed. That `a` is gone and some `b` is left
  // holds only while the scrollback limit is above 192,000 and at most 224,000.
  expect(shells.screen('k')?.scrollback).toMatch(/^b+c+d+e+f+g+h+$/)
})

test('what the lost output switched still holds for a view that opens later', async () => {
  const { clock, pty, open } = setUp()
  await open()
  for (const data of ['\x1b[?1;2004h\x1b[?1l', '.'.repeat(TERMINAL_SCROLLBACK_MAX), '\x1b[?2004l']) {
    pty().print(data)
    await clock.advance(FLUSH_MS)
  }
  const { scrollback } = await open()
  // The dots push out the first output, whose last settings are kept: mode 1 off, 2004 on. These
  // 13 characters are put in front, and as many fewer of the newest output are returned, so the
  // total stays at the limit.
  expect(scrollback.replace(/\.+/, '.')).toBe('\x1b[?1l\x1b[?2004h.\x1b[?2004l')
  expect(scrollback).toHaveLength(TERMINAL_SCROLLBACK_MAX)
})

test('a program in a shell is work, and a shell at its prompt is none', async () => {
  const { ptys, shells, open } = setUp()
  for (const slot of [0, 1]) await open(slot)
  expect(shells.working).toBe(false)
  Object.assign(ptys[0] as ScriptedPty, { foreground: 8 })
  expect(shells.working).toBe(true)
  shells.close('k')
  expect(shells.working).toBe(false)
})

test('on Windows, which does not tell of a program, a shell works while it shows no prompt', async () => {
  const { pty, shells, open } = setUp()
  const system = vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  onTestFinished(() => system.mockRestore())
  await open()
  pty().foreground = 0
  const working = ['PS C:\\Users\\kim> ', 'python train.py\r\nepoch 1\r\n', 'PS C:\\Users\\kim> '].map(
    (output) => {
      pty().print(output)
      // Asking flushes the pending output first, so the clock need not advance between the steps.
      return shells.working
    },
  )
  expect(working).toEqual([false, true, false])
})

test('only a line of its own runs unasked, not one that is added to what the shell holds already', async () => {
  const { clock, pty, shells, open } = setUp()
  const { id } = await open()
  const [reads, done] = ['\x1b[?2004h', '\r\n\x1b[?2004l\r']
  const program = { foreground: 8, inLineMode: false }
  const waiting = { foreground: 8, inLineMode: true }
  const begun = '쓰다 만 줄이 있어요 — 그 뒤에 이어져요'
  const inProgram = 'ssh 실행 중 — 거기에 입력돼요'
  // A row's state is set after its output, so its keys are typed in the state that the previous
  // row left. For example, `rm -r ` is typed while `make` waits in line mode. The program holds
  // the line then, but once it has ended, the same text counts as begun at the shell's prompt.
  // After `exec tmux` the process is still 7, and only the switch to the alternate screen tells of
  // the program.
  const steps: [keys: string, output: string, holder: string | null, state?: object][] = [
    ['rm -r work ', '', begun],
    ['\x03', '\r\n$ ', null],
    ['ls \\\r', '\r\n> ', begun],
    ['\x03', '\r\n$ ', null],
    ['cd\r', `${reads}$ `, null],
    ['\x1b[?1;2c', '', null], // the view's answer to a question
    ['rm -r ', 'rm -r ', begun],
    ['\r', 'work/', begun], // picked from a menu
    ['\r', `${done}${reads}$ `, null],
    ["echo '\r", `echo '${done}${reads}> `, begun],
    ["'\r", `'${done}${reads}$ `, null],
    ['for x in *\r', `${done}for dquote> `, begun],
    ['\x03', `${done}${reads}ready> `, null],
    ['cd\r', `${done}~/work\r\n${reads}> `, null],
    ['less x\r', done, inProgram, program],
    ['q', `${reads}$ `, null],
    ['make\r', done, inProgram, waiting],
    ['rm -r ', 'rm -r ', inProgram, waiting],
    ['', `${reads}$ rm -r `, begun],
    ['\x03', `${done}${reads}$ `, null],
    ['exec tmux\r', `${done}\x1b[?1049h`, inProgram],
  ]
  for (const [keys, output, holder, state = { foreground: 7, inLineMode: false }] of steps) {
    shells.input(id, keys)
    pty().print(output)
    Object.assign(pty(), state)
    const asked = shells.holder('k')
    // The second look sets its 500 ms timer only after the first answer has resolved. The step of
    // 0 comes first to let that happen.
    for (const ms of [0, 500]) await clock.advance(ms)
    expect([keys, await asked]).toEqual([keys, holder])
  }
})

test('odd slots are the main one, and odd sizes are made usable', async () => {
  const { pty, shells, open } = setUp()
  const { id } = await open()
  // Slot 8 falls back to 0 while slot 7 below is kept, so this test depends on `MAX_SHELLS` being
  // 8.
  for (const slot of [8, -1, 2.5, '3' as never]) expect(await open(slot)).toMatchObject({ id, slot: 0 })
  shells.resize(id, 5000, 0)
  expect(pty().size).toEqual([1000, 1])
  expect(await shells.open('k', '/', Number.NaN, 600.5, 7)).toMatchObject({ slot: 7 })
  expect(pty().size).toEqual([1, 500])
})

test('code and typed text reach one shell with Returns for their line breaks', async () => {
  const { events, ptys, shells } = setUp()
  // The first call registers its shell before it waits for the start, so the other two find that
  // shell and do not start their own.
  await Promise.all([
    shells.run('k', '/', 'ls\n'),
    shells.run('k', '/', 'a\r\nb'),
    shells.type('k', '/', 'y\nn', false),
  ])
  expect(ptys).toMatchObject([{ typed: 'ls\ra\rb\ry\rn', size: [100, 30] }])
  expect(events).toEqual(Array(3).fill({ type: 'terminal.ran', sessionKey: 'k' }))
})

test('code runs as a command of its own: what the person has begun to type is not run with it', async () => {
  const { clock, pty, shells, open } = setUp()
  const { id } = await open()
  shells.input(id, 'rm -r ')
  const run = shells.run('k', '/', 'ls')
  // `run` has sent Ctrl+C and waits on this clock for the new prompt. Awaiting it before the
  // advance would never finish.
  await clock.advance(500)
  await run
  expect(pty().typed).toBe('rm -r \x03ls\r')

  // A running program still receives the code: it may be a shell on another computer.
  Object.assign(pty(), { typed: '', foreground: 8 })
  await shells.run('k', '/', 'ls')
  expect(pty().typed).toBe('ls\r')
})

test('a killed shell says nothing more, also one that was still starting', async () => {
  const { clock, events, ptys, pty, shells, open } = setUp()
  await open(0, 'other')
  const { id } = await open(1)
  pty().print('pending')
  // Not awaited, so that the close arrives during the start. The shell is still hung up once its
  // pty exists.
  const starting = open(2)
  shells.close('k')
  expect(await starting).toMatchObject({ exited: true })
  await clock.advance(FLUSH_MS)
  expect(ptys.map(({ signals }) => signals)).toEqual([[], ['SIGHUP'], ['SIGHUP']])
  expect(events).toEqual([])
  expect(() => shells.input(id, 'x')).toThrow('이 터미널은 이미 닫혔어요')
})

test('the stop waits for a shell that ignores the hang-up, and no shell starts after it', async () => {
  const { clock, pty, shells, open } = setUp()
  await open()
  pty().endsAt = 'SIGKILL'
  const stopped = vi.fn()
  void shells.stopAll().then(stopped)
  // Lets `stop` get past its wait for the start and set the kill timer, which the next advance of
  // 2000 ms then reaches.
  await clock.advance(0)
  expect(stopped).not.toHaveBeenCalled()
  await clock.advance(2000)
  expect(stopped).toHaveBeenCalled()
  expect(clock.waiting).toBe(0)
  expect(await open()).toMatchObject({ exited: true })
})

test('an agent types, reads, and is told when the shell has ended', async () => {
  const { events, ptys, pty, tools } = setUp()
  const call = await tools()
  expect(await call('read')).toMatch(/^No terminal is open/)
  expect(await call('type', { text: 'y' })).toBe('Typed.')
  expect(await call('read')).toBe('(the terminal is empty)')
  pty().print(Array.from({ length: 300 }, (_, n) => `\x1b[1m${n}\r\n`).join(''))
  // Without `lines`, the newest 200 of the 300 lines are returned, and the empty one after the
  // last line break is not counted.
  expect(await call('read')).toMatch(/^100\n.*\n299$/s)
  expect(await call('read', { lines: 2001 })).toMatch(/^error: /)

  pty().exit({ exitCode: 0 })
  // The closing message is flushed before the exit is reported, so the data event comes first.
  expect(events.slice(-2)).toMatchObject([{ type: 'terminal.data' }, { type: 'terminal.exit', exitCode: 0 }])
  expect(await call('read', { lines: 1 })).toBe(
    '[셸이 끝났어요 · 코드 0] 다시 열면 새로 시작해요\n[the shell has ended: terminal_type starts a new one]',
  )
  expect(await call('type', { text: 'ls', enter: true })).toMatch(/^Typed, then pressed Return/)
  // The ended shell gets no signal when the new one replaces it, since its entry let go of the pty
  // at the exit.
  expect(ptys).toMatchObject([{ typed: 'y', signals: [] }, { typed: 'ls\r' }])
})

test('a shell that cannot start is an ended view with the reason', async () => {
  const { events, open, tools } = setUp({ withPty: false })
  const why = '터미널을 열지 못했어요 · 이 앱에서는 터미널을 열 수 없어요'
  expect(await open()).toMatchObject({ exited: true, scrollback: `\r\n${why}\r\n` })
  expect(await (await tools())('type', { text: 'ls' })).toBe(`error: The terminal could not start: ${why}`)
  // `terminal.ran` is sent even though nothing could be typed, while a failed start sends no exit
  // event.
  expect(events).toEqual([{ type: 'terminal.ran', sessionKey: 'k' }])
})
