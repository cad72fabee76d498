/*
 * Brings the built page into two states of slide editing, each under a description of what it
 * shows. Both start with the same helper, which opens a deck and clicks a heading inside the
 * slide's frame, and then differ by mode: one edits the heading, the other comments on it. Each
 * function returns the page only after the last control it needs has appeared.
 */
import type { ApplicationPage } from './application-page'
import { drivenDesign } from './design-frame'
import { foreignFrame } from './foreign-frame'
import { withDecks } from './slides-page'

/** Opens the sample deck in the editor, and clicks its first heading in the given mode. */
const clickHeading = async (app: ApplicationPage, mode: 'pick' | 'edit') => {
  const page = await app.open((await withDecks(app)).answers)
  await page.getByRole('tab', { name: '슬라이드' }).click()
  // The order matters, since each click reveals the next button. Playwright ignores `exact` for a
  // regular expression, so the first name fits a deck of any title.
  for (const name of [/ 열기$/, '썸네일 펴기', mode === 'pick' ? '코멘트' : '편집'])
    await page.getByRole('button', { name, exact: true }).last().click()
  const slide = drivenDesign(foreignFrame(page.locator('[data-stage-page="live"]')))
  await slide.inMode(mode)
  await slide.click('h1')
  return page
}

export const SLIDE_EDITOR_SCREENS = {
  'the slide editor, with a selection and the menu of a slide': async (app: ApplicationPage) => {
    const page = await clickHeading(app, 'edit')
    await app.button('기울임').waitFor()
    await app.button('2번 슬라이드').click({ button: 'right' })
    await page.getByRole('menuitem', { name: '복제' }).waitFor()
    return page
  },

  "the slide editor, with the deck's comments": async (app: ApplicationPage) => {
    const page = await clickHeading(app, 'pick')
    await page.getByRole('dialog', { name: '코멘트' }).getByRole('textbox').fill('더 짧게')
    await app.button('저장').click()
    await app.button('코멘트 1: 더 짧게').waitFor()
    await app.button('코멘트 1').click()
    await app.button('AI에게 반영 요청').waitFor()
    return page
  },
}
