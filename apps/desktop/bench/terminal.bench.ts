// The terminal in the started application: how late a key's echo is, and what a flood of output does to the chat.
import { mkdtempSync, realpathSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { TERMINAL_SCROLLBACK_MAX } from '@pelmoria/contract'
import { build } from 'esbuild'
import { spawnPty } from '../src/main/platform'
import { StartedApplication } from '../test/support/started-application'
import { VirtualScreen } from '../test/support/virtual-screen'

const home = realpathSync(mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-')))
// A login bash reads this file in the new home folder, which gives the known prompt that the wait
// below looks for.
writeFileSync(path.join(home, '.bash_profile'), "PS1='ready> '\n")
const screen = await VirtualScreen.open()
const env = { PATH: String(process.env.PATH), HOME: home, SHELL: '/bin/bash', LANG: 'C.UTF-8' }
const started = new StartedApplication(home, { ...env, DISPLAY: screen.display })
const barePty = await spawnPty('/bin/bash', ['-l'], { cwd: home, cols: 80, rows: 24, env })
// An `exit` handler can do only synchronous work. The processes are stopped before the folder that
// they use is removed.
process.on('exit', () => {
  barePty.kill()
  started.killAll()
  screen.close()
  rmSync(home, { recursive: true, force: true, maxRetries: 3 })
})

const page = await started.page()
await page.getByRole('tab', { name: '터미널', exact: true }).click()
await page.getByText('ready>').waitFor()

/**
 * The bare terminal is appended directly to `body`, outside any `section`, so this selector does
 * not match it.
 */
const OURS = 'section .xterm'
const BARE = '#bare'

/** The same terminal view in the same page, connected directly to a pseudo-terminal. */
const openBareTerminal = async () => {
  // The bundle stays in memory, and its text is evaluated in the page below. `resolveDir` tells
  // esbuild where to start looking for the package, since code from `stdin` has no folder of its
  // own.
  const { outputFiles } = await build({
    stdin: {
      contents: `globalThis.BareTerminal = require('@xterm/xterm').Terminal`,
      resolveDir: process.cwd(),
    },
    bundle: true,
    write: false,
  })
  // The binding puts a function `toBarePty` into the page. Typed data goes through it and the
  // `bindingCalled` event to the pseudo-terminal, and the shell's echo comes back through
  // `Runtime.evaluate`.
  const devtools = await page.context().newCDPSession(page)
  await devtools.send('Runtime.enable')
  await devtools.send('Runtime.addBinding', { name: 'toBarePty' })
  devtools.on('Runtime.bindingCalled', ({ name, payload }) => name === 'toBarePty' && barePty.write(payload))
  await page.evaluate(`${outputFiles[0]?.text}
    document.body.append(Object.assign(document.createElement('div'), { id: 'bare', style: 'position: fixed; top: 0' }))
    globalThis.bareView = new BareTerminal()
    bareView.open(document.querySelector('${BARE}'))
    void bareView.onData(toBarePty)`)
  // `JSON.stringify` turns quotes, line breaks and control characters of the output into a valid
  // string literal for the script.
  barePty.onData(
    (data) =>
      void devtools.send('Runtime.evaluate', { expression: `bareView.write(${JSON.stringify(data)})` }),
  )
}

/** The median time from a key press to its letter on the screen. */
const echoTime = async (terminal: string) => {
  await page.locator(`${terminal} textarea`).focus()
  const times: number[] = []
  for (let keys = 1; keys <= 41; keys++) {
    // `void` keeps `evaluate` from waiting for the promise, so the listeners are in place before
    // the key is pressed. Splitting at `z` gives one part more than there are letters: the third
    // key is on the screen once there are 4 parts. This needs a screen without any other `z`. The
    // elapsed time is taken before the random wait begins, so that wait is not counted.
    await page.evaluate(`void (globalThis.echoed = new Promise((resolve) => {
      const rows = document.querySelector('${terminal} .xterm-rows')
      let start
      addEventListener('keydown', () => { start = performance.now() }, { capture: true, once: true })
      const watch = new MutationObserver(() => {
        if (rows.textContent.split('z').length <= ${keys}) return
        watch.disconnect()
        // Wait for a random part of a frame, so that the key presses do not keep in step with the frames.
        setTimeout(resolve, Math.random() * 17, performance.now() - start)
      })
      watch.observe(rows, { childList: true, subtree: true })
    }))`)
    await page.keyboard.press('z')
    times.push(await page.evaluate<number>('echoed'))
  }
  // Clears the typed letters from the shell's input line, since the next measurement counts from
  // zero again.
  await page.keyboard.press('Control+u')
  // Of 41 sorted times, index 20 has 20 before it and 20 after it.
  return Number(times.sort((a, b) => a - b)[20])
}

const echoDelay = async () => {
  await openBareTerminal()
  // Subtracting the bare time removes what both paths share, such as the browser's key handling
  // and the drawing by xterm.
  const delay = (await echoTime(OURS)) - (await echoTime(BARE))
  await page.evaluate(`bareView.dispose(); document.querySelector('${BARE}').remove()`)
  return delay
}

const KEY = `(await pelmoria.call('zun.history', {})).key`
/**
 * `params` is inserted as source code, not as a value, so text within it must already be quoted
 * and must not contain that quote.
 */
const call = <Result>(method: string, params: string) =>
  page.evaluate<Result>(`(async () => pelmoria.call('${method}', { sessionKey: ${KEY}, ${params} }))()`)

const longestFrameInFlood = async () => {
  await page.locator('#composer').focus()
  // The shell computes the 2, so `flood-2` appears only in the output. The echoed command line,
  // which contains `$((1 + 1))`, cannot end the measurement early.
  const code = 'base64 /dev/urandom | head -c 50000000; echo; echo flood-$((1 + 1))'
  await call('terminal.run', `code: '${code}'`)
  await page.evaluate(`void (globalThis.longest = new Promise((resolve) => {
    const rows = document.querySelector('${OURS} .xterm-rows')
    let [last, longest] = [performance.now(), 0]
    const frame = () => {
      longest = Math.max(longest, performance.now() - last)
      last = performance.now()
      rows.textContent.includes('flood-2') ? resolve(longest) : requestAnimationFrame(frame)
    }
    requestAnimationFrame(frame)
  }))`)
  let over = false
  const longest = page.evaluate<number>('longest').finally(() => {
    over = true
  })
  // Types for as long as the flood lasts. `finally` also ends this loop if the measurement in the
  // page fails.
  while (!over) await page.keyboard.type('typing ', { delay: 50 })
  return longest
}

const keptOutputLength = async () =>
  (await call<{ terminal: { scrollback: string } }>('terminal.open', 'cols: 80, rows: 24')).terminal
    .scrollback.length

export const close = () => started.end('SIGTERM')

/**
 * The last entry reads what the flood of the entry before it has left in the terminal, so their
 * order matters.
 */
export default {
  // The engine collects output for 12 ms, and the page draws it in the next frame.
  'echo of a key, later than in a bare pseudo-terminal': { aim: 12 + 17, run: echoDelay },
  'longest frame of typing in the chat while a terminal prints 50 MB': { aim: 50, run: longestFrameInFlood },
  'output that the engine keeps of it': {
    aim: TERMINAL_SCROLLBACK_MAX + 1,
    run: keptOutputLength,
    unit: 'characters',
  },
}
