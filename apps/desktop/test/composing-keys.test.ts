// While an input method composes a syllable, the screens ignore its keys.
import type { Locator } from 'playwright-core'
import { expect, test } from 'vitest'
import { ApplicationPage } from './support/application-page'
import { openCanvas } from './support/canvas-page'
import { withOneDoc } from './support/docs-page'
import { openOtherPc, PHONE } from './support/other-pc-page'
import { sheetCell, withSheets } from './support/sheet-page'
import { openSlidesSheet, withDecks } from './support/slides-page'
import { openTimelines } from './support/timeline-page'

/**
 * The tests share this one application page. Each opens a screen on it, plays the input method
 * through Chromium's DevTools protocol, and then reads from `called` what the page asked of the
 * engine, so a key that slipped through shows up as an extra or early call.
 */
const app = new ApplicationPage()
const { button, called, messageBox } = app
const press = (key: string) => app.page.keyboard.press(key)
const field = (name: string) => app.page.getByRole('textbox', { name })

/** Outside a composition these keys send, close, leave a field, move on, delete, or cut a film. */
const KEYS = ['Enter', 'Escape', 'Tab', 'ArrowDown', 'Backspace', 's']

/** Presses keys that the input method consumes. Returns those that a key handler of the page received anyway. */
const pressConsumedKeys = async (keys: string[]): Promise<string[]> => {
  const devtools = await app.page.context().newCDPSession(app.page)
  // A bubbling listener on the document hears a key unless the page stops it on the way, so an
  // empty list means that it was stopped. Assigning `onkeydown` replaces the listener of the
  // previous call, and `heard` starts empty each time.
  await app.page.evaluate(`{
    globalThis.heard = []
    document.onkeydown = ({ key }) => heard.push(key)
  }`)
  // Browsers give a keydown that an input method handles the key code 229, whatever key it names.
  // Playwright's own keyboard would send the normal code.
  for (const key of keys)
    await devtools.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', key, windowsVirtualKeyCode: 229 })
  return app.page.evaluate('heard')
}

/**
 * Writes 한글 into the focused field. Each string holds the stages of one syllable: ㅎ, 하, 한, then ㄱ,
 * 그, 글.
 */
const writeKorean = async () => {
  const devtools = await app.page.context().newCDPSession(app.page)
  for (const steps of ['ㅎ하한', 'ㄱ그글']) {
    for (const text of steps) {
      expect(await pressConsumedKeys(['Process'])).toEqual([])
      // Replaces the text being composed, so the field shows 한 and not ㅎ하한. The caret stands after
      // its single character.
      await devtools.send('Input.imeSetComposition', { text, selectionStart: 1, selectionEnd: 1 })
    }
    // The syllable is still open here, which is when a stray Enter would send half a word.
    expect(await pressConsumedKeys(KEYS)).toEqual([])
    // Commits the last stage, 한 or 글, in place of the composition.
    await devtools.send('Input.insertText', { text: steps.slice(-1) })
  }
}

/**
 * Inputs and text areas have a `value`, other editable elements only text. With `??` an empty
 * value stays '' and does not fall through to the text.
 */
const textOf = (locator: Locator) =>
  locator.evaluate((element) => (element as HTMLInputElement).value ?? element.textContent)

interface Place {
  /** Opens an empty field, or one whose text is selected. */
  open: () => Promise<unknown>
  written: () => Locator
  /** Checks that the next normal key works again. */
  next: () => Promise<void>
}

const PLACES: Record<string, Place> = {
  'the message box': {
    open: async () => {
      await app.open({ 'zun.send': () => ({ messageId: 'sent', files: 0 }) })
      await messageBox().click()
    },
    written: messageBox,
    next: async () => {
      // Exactly one call with the whole word also shows that no Enter during the composition sent
      // anything.
      await press('Enter')
      await expect.poll(() => called('zun.send')).toEqual([{ text: '한글' }])
    },
  },

  'a cell of a sheet': {
    open: async () => {
      const page = await app.openConversation(withSheets())
      await page.getByRole('tab', { name: '시트' }).click()
      await sheetCell(page, 'C1').click()
    },
    written: () => app.page.locator(':focus'),
    next: async () => {
      await press('ArrowDown')
      await expect
        .poll(() => called('work.save'))
        .toMatchObject([{ text: expect.stringMatching(/"C1": ?"한글"/) }])
    },
  },

  'a note of a whiteboard': {
    open: async () => {
      const board = JSON.stringify({ notes: [{ id: 'n', text: '빵' }] })
      await openCanvas(app, { boards: [{ name: 'a.json', text: board, updatedAt: 1 }] })
      await button('빵').dblclick()
      // The old text is selected, so the first syllable replaces 빵.
      await field('메모 내용').selectText()
    },
    written: () => field('메모 내용'),
    next: async () => {
      await press('Tab')
      expect(await textOf(app.page.locator(':focus'))).toBe('')
      expect(called('work.save')).toMatchObject([{ text: expect.stringContaining('"한글"') }])
    },
  },

  'the new name of a deck, in a dialog': {
    open: async () => {
      const page = await openSlidesSheet(app, (await withDecks(app)).answers)
      await button(/ 메뉴$/).click()
      await page.getByRole('menuitem', { name: '이름 바꾸기' }).click()
    },
    written: () => field('덱 제목'),
    next: async () => {
      // Two presses, since the first ends the renaming and the second closes the dialog. A
      // consumed Escape that got through would have removed the field before its text was read.
      await press('Escape')
      await field('덱 제목').waitFor({ state: 'detached' })
      await press('Escape')
      await app.page.getByRole('dialog').waitFor({ state: 'detached' })
    },
  },

  'a document, in a dialog': {
    open: async () => {
      const docs = [{ name: '메모.md', markdown: '빵\n', updatedAt: 1 }]
      const page = await openOtherPc(app, withOneDoc(docs))
      await page.setViewportSize(PHONE)
      for (const name of ['문서 1', '편집']) await button(name).click()
      await field('문서 내용').selectText()
    },
    written: () => field('문서 내용'),
    next: async () => {
      await press('Enter')
      await app.page.keyboard.type('s')
      await button('저장').click()
      // Enter begins a second paragraph, so "s" stands after a blank line in the Markdown.
      await expect.poll(() => called('doc.save')).toMatchObject([{ markdown: '한글\n\ns\n' }])
    },
  },
}

test.each(Object.entries(PLACES))(
  'Korean is written whole in %s, and the next key works',
  async (_, place) => {
    await place.open()
    await writeKorean()
    expect(await textOf(place.written())).toBe('한글')
    await place.next()
  },
)

test('a letter that an input method takes is no shortcut', async () => {
  await openTimelines(app)
  await button(/^c1 · /).press('Enter')
  await press('Shift+ArrowRight')
  expect(await pressConsumedKeys(KEYS)).toEqual([])
  // Read at once, but a late save would still be caught below, where the count must be exactly 1
  // after one normal "s".
  expect(called('work.save')).toEqual([])
  await press('s')
  await expect.poll(() => called('work.save')).toHaveLength(1)
})
