// A sheet in the started application, while another writer changes its file.
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { expect, onTestFinished } from 'vitest'
import { sheetCell } from './support/sheet-page'
import { APPLICATION_NEEDS, StartedApplication } from './support/started-application'
import { SCREEN_NEEDS, VirtualScreen } from './support/virtual-screen'

const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS)

test('the person fills a sheet, keeps what the agent writes meanwhile, and downloads it', async () => {
  const home = tempFolder()
  const screen = await VirtualScreen.open()
  const application = new StartedApplication(home, {
    HOME: home,
    DISPLAY: screen.display,
    PATH: process.env.PATH,
  })
  onTestFinished(async () => {
    await application.end('SIGTERM')
    application.killAll()
    screen.close()
  })
  const page = await application.page()
  const { keyboard } = page
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const cell = (ref: string) => sheetCell(page, ref)
  const expectText = (ref: string, text: string) => expect.poll(() => cell(ref).textContent()).toBe(text)
  const fileOf = (name: string) => path.join(home, 'pelmoria/.pelmoria/sheets', name)
  const stored = () => JSON.parse(readFileSync(fileOf('sheet-1.json'), 'utf8'))

  await page.getByRole('tab', { name: '시트', exact: true }).click()
  await page.getByText('아직 시트가 없어요.').waitFor()
  await button('새 시트').dblclick()

  // Korean syllables are composed in the cell, from the first key on.
  await cell('A1').click()
  const devtools = await page.context().newCDPSession(page)
  for (const steps of ['ㅅ사', 'ㄱ고과']) {
    for (const text of steps)
      await devtools.send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 })
    await devtools.send('Input.dispatchKeyEvent', {
      type: 'rawKeyDown',
      key: 'Enter',
      windowsVirtualKeyCode: 229,
    })
    await devtools.send('Input.insertText', { text: steps.slice(-1) })
  }
  await keyboard.press('Tab')
  await keyboard.type('1,200')
  await keyboard.press('ArrowDown')
  await keyboard.type('34\nwrong')
  await keyboard.press('Escape')
  await page.getByRole('textbox', { name: '칸 내용', exact: true }).click()
  await keyboard.type('=sum(B1:B2)\n')
  await expectText('B3', '1,234')
  await expect.poll(() => stored().tabs[0].cells).toEqual({ A1: '사과', B1: 1200, B2: 34, B3: '=sum(B1:B2)' })
  expect(readdirSync(fileOf(''))).toEqual(['sheet-1.json'])

  await cell('B1').click()
  await cell('B3').click({ modifiers: ['Shift'] })
  await button('굵게').click()
  await page.getByRole('combobox', { name: '숫자 형식' }).selectOption('원')
  await expectText('B3', '₩1,234')
  await button('탭 추가').click()
  await page.getByRole('tab', { name: '시트2' }).waitFor()
  await expect.poll(() => stored().tabs).toHaveLength(2)
  expect(stored().tabs[0].format).toEqual({ 'B1:B3': { bold: true, num: 'krw' } })
  const message = page.getByRole('textbox', { name: '메시지 입력' })
  await message.fill('쓰던 말')
  await button('AI에게 묻기').click()
  await expect.poll(() => message.inputValue()).toBe('시트 sheet-1.json의 "시트1" 탭 B1:B3 범위에 대해: ')
  await keyboard.press('Control+z')
  expect(await message.inputValue()).toBe('쓰던 말')

  // The agent writes while an edit is open.
  await cell('B2').dblclick()
  await keyboard.type('0')
  const theirs = { ...stored(), title: 'Q1/Q2' }
  theirs.tabs[0].cells.B1 = 2000
  theirs.tabs[1] = { name: '시트2', cells: { A1: '=시트1!B3*2' }, options: { B1: ['가', 10] } }
  writeFileSync(fileOf('sheet-1.json'), JSON.stringify(theirs))
  await keyboard.press('Enter')
  await expectText('B3', '₩2,340')
  await expectText('B1', '₩2,000AI가 바꿈')
  await expectText('B2', '₩340')

  await page.getByRole('tab', { name: '시트2 AI가 바꿈' }).click()
  await cell('A1').click()
  await expectText('A1', '4,680')
  await keyboard.press('ArrowRight')
  await page.getByRole('combobox', { name: 'B1 고르기' }).selectOption('10')
  await expect.poll(() => stored().tabs[1].cells.B1).toBe(10)
  await page.getByRole('tab', { name: '시트1' }).click()

  const downloaded = (name: string) => {
    try {
      return readFileSync(path.join(home, 'Downloads', name), 'utf8')
    } catch {
      return '' // not there yet
    }
  }
  await button('CSV 내려받기').click()
  await expect.poll(() => downloaded('Q1 Q2.csv')).toBe('\uFEFF사과,2000\r\n,340\r\n,2340')
  await page.getByText('다운로드 폴더에 저장했어요 · Q1 Q2.csv').waitFor()
  expect(await page.locator(':focus').getAttribute('aria-label')).toBe('A1 칸 내용')
  await button('Excel 내려받기').click()
  await expect.poll(() => downloaded('Q1 Q2.xlsx')).toContain("<f>'시트1'!B3*2</f><v>4680</v>")
})
