import { readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { type SampleDeck, writeSampleDeck } from '@pelmoria/stand-ins/slides'
import { expect, onTestFinished } from 'vitest'
import { drivenDesign } from './support/design-frame'
import { foreignFrame, pageIn } from './support/foreign-frame'
import { openSlidesApplication } from './support/slides-application'
import { APPLICATION_NEEDS } from './support/started-application'
import { SCREEN_NEEDS } from './support/virtual-screen'

/** Starts the application with a deck of three slides open in the editor. */
const openEditor = async () => {
  let deck!: SampleDeck
  const { page, button, close } = await openSlidesApplication((cwd) => {
    deck = writeSampleDeck(cwd, { slides: 3 })
    return { '<h2> at=': ['고른 제목을 봤어요'] }
  })
  onTestFinished(close)
  const { dir, title, slides } = deck
  await button(`${title} 열기`).click()
  await button('썸네일 펴기').click()

  const read = (name: string) => readFileSync(path.join(dir, name), 'utf8')
  return {
    page,
    read,
    /** Returns for each file which of the three slides it contains. */
    order: () =>
      readdirSync(dir)
        .filter((name) => /^\d+\.html$/.test(name))
        .map((name) => slides.findIndex(({ heading }) => read(name).includes(heading)) + 1),
    agentRenames: (from: string, to: string) => renameSync(path.join(dir, from), path.join(dir, to)),
    agentRemovesAllButFirst: () => {
      const names = readdirSync(dir).filter((name) => /^\d+\.html$/.test(name))
      for (const name of names.sort().slice(1)) rmSync(path.join(dir, name))
    },
    agentChanges: (name: string, from: string, to: string) =>
      writeFileSync(path.join(dir, name), read(name).replace(from, to)),
  }
}

testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS)(
  'the person edits a deck beside the agent',
  { timeout: 300_000 },
  async () => {
    const { page, read, order, agentChanges, agentRenames, agentRemovesAllButFirst } = await openEditor()
    const editor = page.getByRole('region', { name: /슬라이드 편집기$/ })
    const button = (name: string | RegExp) => editor.getByRole('button', { name, exact: true })
    const notes = editor.getByRole('textbox', { name: /^발표자 메모/ })
    const slide = drivenDesign(foreignFrame(editor.locator('[data-stage-page="live"]')))
    const waitForStrip = (current: number, count: number) =>
      editor
        .locator(`li:nth-child(${current}):nth-last-child(${count - current + 1})[draggable="true"]`)
        .and(editor.locator(`[data-slide-name="0${current}.html"]:has([aria-current="true"])`))
        .waitFor()
    /** Waits until the stage shows a version that contains `selector`, no longer covered by the one before. */
    const waitUntilDrawn = async (selector: string) => {
      await slide.find(selector).waitFor({ state: 'attached' })
      await editor.locator('[data-stage-page="last"]').waitFor({ state: 'detached' })
    }
    const waitUntilMeasured = () =>
      button('--color-accent').and(editor.locator('[aria-disabled="false"]')).waitFor()

    // The strip: reorder, duplicate, hide, delete and bring back.
    await button('1번 슬라이드').dragTo(button('3번 슬라이드'))
    await waitForStrip(3, 3)
    expect(order()).toEqual([2, 3, 1])
    await page.keyboard.press('Alt+ArrowUp')
    await waitForStrip(2, 3)
    await page.keyboard.press('Control+d')
    await waitForStrip(3, 4)
    expect(order()).toEqual([2, 1, 1, 3])
    await button('3번 슬라이드').click({ button: 'right' })
    await editor.getByRole('menuitem', { name: '숨기기' }).click()
    await button(/^3번 슬라이드 \(숨김/).waitFor()
    await waitForStrip(3, 4)
    await page.keyboard.press('Delete')
    await editor.getByText('3번 슬라이드를 지웠어요').waitFor()
    expect(order()).toEqual([2, 1, 3])
    await button('되돌리기').click()
    await waitForStrip(3, 4)
    expect(order()).toEqual([2, 1, 1, 3])

    // The stage: retype, then nudge, restyle and undo.
    await button('1번 슬라이드').click()
    await button('편집').click()
    await waitUntilDrawn('h2')
    await slide.inMode('edit')
    await slide.startText('h2')
    const input = await page.context().newCDPSession(page)
    for (const text of ['ㅂ', '바', '밤'])
      await input.send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 })
    await page.keyboard.insertText('밤')
    // A double click or a drag elsewhere ends the typing. It still takes effect while the typed text is being saved.
    const waitUntilSaved = (text: string) => expect.poll(() => read('01.html')).toContain(text)
    await slide.startText('h3 >> nth=0')
    await waitUntilSaved('<h2>밤</h2>')
    await slide.typeOver('<수')
    // The text is saved when the person switches to another window. The page is not replaced, so they can type on.
    await slide
      .find('h3 >> nth=0')
      .evaluate((title) => title.dispatchEvent(new FocusEvent('focusout', { bubbles: true })))
    await waitUntilSaved('<h3>&lt;수</h3>')
    // Typing also continues when the agent changes the deck's style or another text.
    const thumbnail = pageIn(foreignFrame(button('1번 슬라이드')))
    agentChanges('theme.css', '', '/* 밤 */')
    await expect.poll(() => thumbnail.locator('html').innerHTML()).toContain('/* 밤 */')
    agentChanges('01.html', '광고비</h3>', '새 광고비</h3>')
    await thumbnail.getByText('새 광고비').waitFor()
    await slide.typeOver('입')
    await slide.typeOver('>')
    await slide.drag('.figure >> nth=0', 0, 90, () => waitUntilSaved('<h3>&lt;수입&gt;</h3>'))
    await expect.poll(() => read('01.html')).toMatch(/<p [^>]*translate: 0px \d+px[^>]*>48억/)
    // Each drag begins while the result of the previous one is still being drawn.
    await waitUntilDrawn('text=새 광고비')
    await slide.inMode('edit')
    await slide.hover('.source')
    const [x, y] = await slide.placeInWindow('.source')
    const shiftInFile = () => Number(read('01.html').match(/translate: (\d+)px[^>]*class="source"/)?.[1])
    for (const drops of [1, 2, 3]) {
      await page.mouse.move(x + 20 * (drops - 1), y)
      await page.mouse.down()
      await page.mouse.move(x + 20 * drops, y, { steps: 3 })
      await page.mouse.up()
      await expect.poll(shiftInFile).toBeGreaterThan(drops * 70)
    }
    agentChanges('01.html', '3.6억', '3.7억')
    await waitUntilDrawn('text=3.7억')
    await slide.inMode('edit')
    // An agent's change that arrives during the typing is not overwritten.
    await slide.startText('.source')
    await slide.typeOver('수치')
    agentChanges('01.html', '48억', '49억')
    await thumbnail.getByText('49억').waitFor()
    await slide.startText('.figure >> nth=0')
    await waitUntilSaved('>수치</p>')
    await slide.typeOver('50억')
    await page.keyboard.press('Enter')
    await waitUntilDrawn('text=49억')
    await slide.inMode('edit')
    // A typed number applies to the element for which it was typed. The field then shows the next element's number.
    const size = editor.getByRole('spinbutton', { name: 'px' })
    const sizeBefore = await slide
      .find('h3 >> nth=0')
      .evaluate((title) => String(Number.parseFloat(getComputedStyle(title).fontSize)))
    await slide.click('h3 >> nth=0')
    await expect.poll(() => size.inputValue()).toBe(sizeBefore)
    await size.fill('48')
    // On a busy PC the slide reports the next element before the field loses the focus.
    await size.evaluate((field) => {
      const blurLater = (event: Event) => {
        event.stopPropagation()
        setTimeout(() => field.dispatchEvent(new FocusEvent('focusout', { bubbles: true })), 300)
      }
      field.addEventListener('focusout', blurLater, { once: true })
    })
    await slide.drag('h3 >> nth=1', 0, 90, () => waitUntilSaved('<h3 style="font-size: 48px">'))
    await expect.poll(() => read('01.html')).toMatch(/<h3 style="translate: 0px \d+px">/)
    await expect.poll(() => size.inputValue()).toBe(sizeBefore)
    await waitUntilDrawn('h3[style] >> nth=1')
    await slide.inMode('edit')
    await slide.click('h2')
    await waitUntilMeasured()
    // The click that ends the typing of a number also presses its button.
    await size.fill('50')
    await button('가운데').click()
    await waitUntilSaved('<h2 style="font-size: 50px; text-align: center">')
    await waitUntilDrawn('h2[style*="center"]')
    await waitUntilMeasured()
    const changeAndRedraw = async (action: () => Promise<void>) => {
      await slide.find('html').evaluate((root) => root.toggleAttribute('data-before', true))
      await action()
      await waitUntilDrawn('html:not([data-before]) h2')
      await waitUntilMeasured()
    }
    await changeAndRedraw(() => page.keyboard.press('Shift+ArrowRight'))
    await changeAndRedraw(() => page.keyboard.press('ArrowDown')) // The frame that had the focus has been replaced by now.
    await changeAndRedraw(() => button('--color-accent').click())
    expect(read('01.html')).toContain('color: var(--color-accent)')
    await changeAndRedraw(() => page.keyboard.press('Control+z'))
    // After a click above the slide, keys go to the editor and no longer to the number field.
    await size.focus()
    await changeAndRedraw(() => button('되돌리기').click())
    await changeAndRedraw(() => page.keyboard.press('Control+Shift+z'))
    // Clicking undo ends the typing and reverts the typed text.
    await slide.startText('h2')
    await slide.typeOver('낮')
    await button('되돌리기').click()
    await button('다시 하기').click()
    await waitUntilSaved('>낮</h2>')
    await button('되돌리기').click()
    await waitUntilSaved('>밤</h2>')

    // The agent changes the speaker notes too. They stay with their slide when the agent renumbers the deck.
    agentChanges('01.html', '매출은 48억', 'AI가 쓴 48억')
    await expect.poll(() => notes.inputValue()).toContain('AI가 쓴')
    await notes.fill('밤에')
    await notes.blur() // Leaving the field saves at once.
    expect(await editor.getByRole('status').allTextContents()).toContainEqual(expect.stringMatching(/^저장/))
    await waitUntilDrawn('aside:text-is("밤에")')
    await notes.fill('밤에 배송해요')
    agentRenames('01.html', '09.html')
    agentRenames('02.html', '01.html')
    await expect.poll(() => read('09.html')).toContain('밤에 배송해요')
    expect(read('01.html')).not.toContain('밤에 배송해요')
    await expect
      .poll(() => editor.getByRole('textbox', { name: '발표자 메모 · 4' }).inputValue())
      .toBe('밤에 배송해요')
    expect(await notes.evaluate((field) => field === document.activeElement)).toBe(true)
    await waitUntilDrawn('aside:text("밤에 배송해요")')
    // Typing on the slide also continues when its file is renamed.
    const renameCurrentSlide = async (from: string, to: string) => {
      agentRenames(from, to)
      await editor.locator(`[data-slide-name="${to}"]:has([aria-current="true"])`).waitFor()
    }
    await slide.inMode('edit')
    await slide.startText('h2')
    await slide.typeOver('저')
    await renameCurrentSlide('09.html', '08.html')
    await slide.typeOver('녁')
    await page.keyboard.press('Enter')
    await expect.poll(() => read('08.html')).toContain('>저녁</h2>')
    await button('되돌리기').click()
    await expect.poll(() => read('08.html')).toContain('>밤</h2>')
    await renameCurrentSlide('08.html', '09.html')

    // A comment, and the request that hands it to the agent.
    await button('코멘트').click()
    await slide.inMode('pick')
    await slide.click('h3 >> nth=-1')
    const comment = editor.getByRole('dialog', { name: '코멘트' })
    await comment.getByRole('textbox').fill('더 ')
    // A half-written comment stays with its slide while the person looks at another one.
    await button('1번 슬라이드').click()
    await comment.waitFor({ state: 'detached' })
    await button('4번 슬라이드').click()
    await comment.getByText('더 ').waitFor()
    await slide.inMode('pick')
    const besideBox = await slide.find('h2').evaluate((title) => {
      const { x, y } = title.getBoundingClientRect()
      return { x: x + 9, y: y + 9 }
    })
    await slide.click(besideBox) // The typed text moves to the newly clicked element.
    await comment.getByText('<h2>').waitFor()
    await page.keyboard.type('길게')
    await page.keyboard.press('Control+Enter')
    await button('코멘트 1: 더 길게').click()
    const changed = editor.getByRole('dialog', { name: '코멘트 1: 더 길게' })
    await changed.getByRole('button', { name: '고치기' }).click()
    await page.keyboard.type(' 써')
    await slide.click(besideBox)
    await expect.poll(() => changed.locator('textarea:focus').count()).toBe(1)
    await page.keyboard.type('요')
    await page.keyboard.press('Control+Enter')
    await button('코멘트 1: 더 길게 써요').waitFor()
    expect(read('09.html')).toMatch(
      /더 길게 써요.*<h2 style="[^"]*translate: ?10px 1px;?">밤<.*49억.*밤에 배송해요/s,
    )

    await button('편집').click()
    await waitUntilDrawn('h2')
    await slide.inMode('edit')
    await slide.click('h2')
    await page.getByRole('list', { name: '첨부한 요소' }).getByText('덱 q3-report · 09.html · <h2>').waitFor()
    const message = page.getByRole('textbox', { name: '메시지 입력' })
    await message.fill('표는')
    await button('코멘트 1').click()
    await page.keyboard.type(' 그대로')
    expect(await message.inputValue()).toBe('표는 그대로')
    await message.fill('')
    await button('AI에게 반영 요청').click()
    await expect.poll(() => message.inputValue()).toContain('코멘트 1개를 반영하고')
    await message.press('Enter')
    await page.getByText('고른 제목을 봤어요').waitFor()

    // Undo also restores the deck's only slide.
    agentRemovesAllButFirst()
    await editor.locator('li:only-child[draggable="true"]').waitFor()
    await button('1번 슬라이드').click()
    await page.keyboard.press('Delete')
    await page.getByRole('status').filter({ hasText: '1번 슬라이드를 지웠어요' }).getByRole('button').click()
    await button('1번 슬라이드').waitFor()
    expect(order()).toHaveLength(1)
  },
)
