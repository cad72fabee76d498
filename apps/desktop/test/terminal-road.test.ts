// The terminal as a person uses it: the started application in its own window, with a real shell and real programs.
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { expect } from 'vitest'
import { openWithAgent } from './support/agent-application'
import { APPLICATION_NEEDS } from './support/started-application'
import { SCREEN_NEEDS } from './support/virtual-screen'

const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS, '/bin/bash', 'vim', 'top')

const start = async () => {
  const home = tempFolder()
  const work = path.join(home, 'pelmoria')
  mkdirSync(work)
  writeFileSync(path.join(work, '메뉴.md'), '')
  writeFileSync(path.join(home, '.bash_profile'), "PS1='ready> '\n")
  const script = {
    목록: [
      { tool: 'mcp__pelmoria-terminal__terminal_type', input: { text: 'ls', enter: true } },
      '해 보세요.\n\n```bash\necho run-$((6 * 7))\n```',
    ],
  }
  const { page, screen, button } = await openWithAgent(home, script, {
    env: { SHELL: '/bin/bash', LC_ALL: 'C.UTF-8' },
  })
  const rail = page.getByRole('region', { name: '터미널', exact: true })
  const text = async () => (await rail.locator('.xterm-rows').innerText()).replaceAll('\u00a0', ' ').trim()
  const shows = (wanted: string | RegExp) => expect.poll(text).toMatch(wanted)
  /** Waits until the shell accepts input. */
  const atPrompt = () => shows(/ready>$/)
  return {
    page,
    screen,
    work,
    rail,
    text,
    shows,
    atPrompt,
    composer: page.getByRole('textbox', { name: '메시지 입력' }),
    toggle: () => page.getByRole('tab', { name: '터미널', exact: true }).click(),
    button,
    enter: (line: string) => page.keyboard.type(`${line}\n`),
  }
}

test('vim takes composed Korean, top follows the rail’s size, and a reopened tab is as it was', async () => {
  const { page, screen, work, rail, text, shows, atPrompt, toggle, button, enter } = await start()
  await toggle()
  await atPrompt()
  await enter('vim -u NONE -N 글.txt')
  await shows('[New]')
  await page.keyboard.press('i')
  const inputMethod = await page.context().newCDPSession(page)
  for (const steps of ['ㅎ하한', 'ㄱ그글']) {
    for (const text of steps) {
      await inputMethod.send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 })
    }
    await inputMethod.send('Input.insertText', { text: steps.slice(-1) })
    await shows(new RegExp(`^한?${steps.slice(-1)}`))
  }
  await page.keyboard.press('Escape')
  await enter(':wq')
  await atPrompt()
  expect(readFileSync(path.join(work, '글.txt'), 'utf8')).toBe('한글\n')

  await enter('top -d 0.2')
  await shows('load average')
  expect(await text()).not.toContain('COMMAND')
  await button('넓게').click()
  await shows('COMMAND')
  await rail.locator('.xterm-screen').click()
  await page.keyboard.press('q')
  await atPrompt()
  // The shell uses Tab, so another key moves the focus out of the terminal.
  screen.press('ctrl+Tab')
  await expect.poll(() => page.locator(':focus').innerText()).toBe('터미널 1')
  await rail.locator('.xterm-screen').click()

  // The output contains a query that the terminal answers. When the output is shown again later, it must not answer
  // again.
  await enter(String.raw`clear; printf '\e[c'; read -rsd c; seq 3`)
  await shows(/^1\s+2\s+3\s+ready>$/)
  await toggle()
  await toggle()
  await shows(/^1\s+2\s+3\s+ready>$/)
  // Keys that the browser would otherwise handle reach the shell.
  screen.type('echo one two')
  screen.press('ctrl+w', 'Return', 'ctrl+r')
  await shows(/3\s+ready> echo one\s+one\s+\(reverse-i-search\)/)
  screen.press('ctrl+c')
  await atPrompt()
  // The shell and the view agree on how wide an emoji is.
  await page.keyboard.insertText('echo 🎉ab')
  for (let left = 0; left < 3; left++) await page.keyboard.press('ArrowLeft')
  await page.keyboard.insertText('한')
  await shows(/echo 한\s?🎉\s?ab$/)
  await page.keyboard.press('Control+c')
  await atPrompt()

  const background = () =>
    rail.locator('.xterm-scrollable-element').evaluate((view) => view.getAttribute('style'))
  expect(await background()).toContain('rgb(255, 255, 255)')
  await page.emulateMedia({ colorScheme: 'dark' })
  await expect.poll(background).toContain('rgb(23, 24, 27)')
  await page.evaluate(`document.documentElement.dataset.theme = 'light'`)
  await expect.poll(background).toContain('rgb(255, 255, 255)')

  // Closing and reopening the terminal during output neither loses nor repeats anything.
  await enter('clear; for n in $(seq 150); do printf "$n,"; sleep 0.02; done; echo')
  for (let times = 0; times < 6; times++) await toggle()
  await shows(/150,\s+ready>$/)
  expect((await text()).replace(/\s/g, '')).toBe(`${Array.from({ length: 150 }, (_, n) => n + 1)},ready>`)
})

test('the agent and a run button type into the main shell, also after it was killed', async () => {
  const { page, rail, shows, atPrompt, composer, button, enter, text } = await start()
  await composer.fill('목록')
  await page.evaluate(`pelmoria.call('approval.setMode', { mode: 'ask' })`)
  await page.keyboard.press('Enter')
  await shows('메뉴.md')
  await button('터미널에서 실행').waitFor()
  await page.keyboard.type('writing on')
  expect(await composer.inputValue()).toBe('writing on')

  await rail.locator('.xterm-screen').click()
  await enter('kill -9 $$')
  await shows('[셸이 끝났어요 · 코드 137]')
  expect(await rail.getByRole('status').innerText()).toBe('셸이 끝났어요')
  await button('터미널에서 실행').dblclick()
  // Bash that is resized just as it takes a line writes the output right behind that line.
  await shows(/run-42$/m)
  await atPrompt()
  expect((await text()).match(/run-42$/gm)).toHaveLength(1)
  await button('터미널에서 실행').click()
  await shows(/run-42\s+ready>.*run-42\s+ready>$/s)
  // The command may ask for input, so the terminal has the keys.
  await expect.poll(() => page.locator('.xterm :focus').count()).toBe(1)
  await page.keyboard.press('Space')
  expect((await text()).match(/run-42$/gm)).toHaveLength(2)
  await enter('echo on-$((1 + 1))')
  await shows(/^on-2$/m)
  // A half-written line is not run with the button's code.
  await page.keyboard.type('echo half ')
  await shows(/echo half$/)
  await button('터미널에서 실행').click()
  await shows(/echo half \^C\s+ready> echo run-.+\s+run-42\s+ready>$/)

  // This also works while another shell is shown and the main one has no tab.
  await button('새 터미널').click()
  await shows(/^ready>$/)
  await button('터미널 1 닫기').click()
  await button('터미널에서 실행').click()
  await shows(/run-42$/m)

  await atPrompt()
  await enter('clear; echo picked')
  await shows(/^picked\s+ready>$/)
  /** Selects the first line by a double click to the left of its text. */
  const selectFirstLine = async () => {
    const box = await rail.locator('.xterm-screen').boundingBox()
    await page.mouse.dblclick(Number(box?.x) - 8, Number(box?.y) + 8)
  }
  await selectFirstLine()
  await rail.getByText('입력창으로 끌기').dragTo(composer)
  expect(await composer.inputValue()).toContain('```text\npicked\n```')
  await selectFirstLine()
  await page.keyboard.press('Control+c')
  await rail.getByText('입력창으로 끌기').waitFor({ state: 'detached' })
  await page.keyboard.press('Control+Shift+v')
  await shows(/ready> picked$/)
  // A program that reads the mouse gets these clicks. They do not paste as well, since the program would read the text
  // as keys.
  await page.keyboard.press('Control+u') // On a busy PC the shell may miss Ctrl+C right after a paste.
  await enter(String.raw`clear; printf '\e[?1000hmouse'; cat; printf '\e[?1000l'`)
  await shows(/^mouse$/)
  for (const button of ['middle', 'right', 'right'] as const) {
    await rail.locator('.xterm-screen').click({ button, position: { x: 50, y: 50 } })
  }
  await shows(/^mouse(\^\[\[M...){6}$/)
  await page.keyboard.press('Control+c')
  await atPrompt()
  // A program that accepts pictures reads the clipboard itself, and only needs the key press.
  await page.keyboard.press('Control+c')
  await page.evaluate(`(async () => {
    const canvas = new OffscreenCanvas(1, 1)
    canvas.getContext('2d')
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': await canvas.convertToBlob() })])
  })()`)
  await enter(String.raw`clear; read -rsn1 -p 'key? ' key; printf '%q\n' "$key"`)
  await shows(/^key\?$/)
  await page.keyboard.press('Control+v')
  await shows(String.raw`$'\026'`)
})

test('up to eight shells stand side by side; closing or restarting one ends it', async () => {
  const { page, composer, rail, text, shows, atPrompt, toggle, button, enter } = await start()
  const mark = async (name: string) => {
    await shows(/^ready>$/)
    await enter(`: ${name}`)
    await shows(new RegExp(`${name}\\s+ready>$`))
  }
  await toggle()
  await mark('first')
  expect(await button('터미널 1 닫기').count()).toBe(0)
  for (const name of ['second', 'third']) {
    await button('새 터미널').click()
    await mark(name)
  }
  await button('터미널 2 닫기').click()
  await enter(': and on')
  await shows(/and on\s+ready>$/)
  await button('새 터미널').click()
  await mark('fourth')
  await rail.getByRole('tab', { name: '터미널 2' }).click()
  await shows('third')
  await composer.fill('쓰던')
  await button('터미널 2 닫기').click()
  await shows('first')
  await page.keyboard.type(' 말')
  expect(await composer.inputValue()).toBe('쓰던 말')
  await button('새로 시작').click()
  await shows(/^ready>$/)

  for (let tabs = 2; tabs < 8; tabs++) await button('새 터미널').click()
  await atPrompt()
  expect(await text()).toBe('ready>')
  expect(await rail.getByRole('tab').count()).toBe(8)
  expect(await button('새 터미널').count()).toBe(0)
})
