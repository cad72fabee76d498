// The built page on a real engine's decks.
import { mkdirSync } from 'node:fs'
import path from 'node:path'
import { DEVICE_METHODS, type MethodName, PC_ONLY_ERROR } from '@pelmoria/contract'
import { openEngine } from '@pelmoria/engine/testing/open-engine'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { deviceParams, withoutPages } from '@pelmoria/relay'
import { writeSampleDeck } from '@pelmoria/stand-ins/slides'
import type { Answers, ApplicationPage } from './application-page'
import { openOtherPc, PHONE, tellOfPcs } from './other-pc-page'

/**
 * The filter runs over the two added names as well, and keeps a method by its prefix:
 * "slides.import" stays, while a name such as "work.list" would be dropped.
 */
const METHODS = [...DEVICE_METHODS, 'slides.addAsset', 'slides.import'].filter((method) =>
  /^(slides|upload|apps)\./.test(method),
) as MethodName[]

/**
 * An engine with the slides app and the sample deck. Calls for the other PC are restricted like those of a remote
 * device.
 */
export const withDecks = async (app: ApplicationPage) => {
  // The assistant's folder lies inside the engine's data folder, and the deck is written there
  // before the engine opens.
  const data = tempFolder()
  const cwd = path.join(data, 'assistant')
  mkdirSync(cwd)
  const deck = writeSampleDeck(cwd)
  const engine = openEngine(data)
  await engine.call('apps.install', { id: 'slides' })
  engine.onEvent((event) => {
    // A change is told twice: once as the page's own event and once as an event of the PC
    // "office". Nobody awaits the two calls, and allSettled keeps a failure of either from
    // becoming an unhandled rejection.
    if (event.type !== 'slides.changed') return
    // The page may have closed, or may not know the other PC.
    Promise.allSettled([app.tell(event), tellOfPcs(app, { type: 'event', pcId: 'office', event })])
  })

  // Builds the answer for one method. A call without `pcId` goes to the engine as it is. With one,
  // `pcId` is taken off, the other parameters pass through deviceParams, and the result through
  // withoutPages. If deviceParams gives nothing back, the call fails with the error for methods
  // that only the PC itself may use.
  const answer =
    (method: MethodName) =>
    async ({ pcId, ...sent }: { pcId?: string }) => {
      const params = pcId ? deviceParams(method, sent) : sent
      if (!params) throw new Error(PC_ONLY_ERROR)
      const result = await engine.call(method, params as never)
      return pcId ? withoutPages(method, result) : result
    }
  const answers = Object.fromEntries(METHODS.map((method) => [method, answer(method)])) as Answers
  return { cwd, deck, answers }
}

/** The list of decks in the sheet of another PC's screen at a phone's size. */
export const openSlidesSheet = async (app: ApplicationPage, answers: Answers) => {
  // Takes the answers as a parameter, so the caller decides which engine stands behind the other
  // PC.
  const page = await openOtherPc(app, answers)
  await page.setViewportSize(PHONE)
  await app.button('슬라이드').click()
  return page
}

export const SLIDES_SCREENS = {
  'a slide show with the presenter view': async (app: ApplicationPage) => {
    const { answers, deck } = await withDecks(app)
    // Replaces the shell's link between the windows of a show: moving to a slide does nothing, and
    // subscribing returns an empty function to unsubscribe with.
    const script = 'pelmoriaShell.slides = { go() {}, onGo: () => () => {} }'
    const page = await app.open(answers, { script })
    await page.getByRole('tab', { name: '슬라이드' }).click()
    for (const name of [`${deck.title} 열기`, '발표', '발표자 화면']) await app.button(name).click()
    // The first slide's notes appear in the presenter view, so their text shows that the last
    // click has taken effect.
    await page.getByRole('dialog').getByText(String(deck.slides[0]?.notes)).waitFor()
    return page
  },

  'the audience window of a slide show, waiting': async (app: ApplicationPage) => {
    // Here the shell also reports that this window is itself a panel of the slides tool. With `go`
    // and `onGo` empty, no slide ever arrives, so the page stays at its waiting text.
    const script = `pelmoriaShell.slides = { go() {}, onGo: () => () => {} }
      pelmoriaShell.panels = { self: async () => ({ tool: 'slides', sessionKey: 'zun:pc', title: 'q3-report' }) }`
    const page = await app.open((await withDecks(app)).answers, { script, newPc: true })
    await page.getByText('발표가 시작되면').waitFor()
    return page
  },

  'the decks, with the dialog for a new one': async (app: ApplicationPage) => {
    const page = await app.open((await withDecks(app)).answers)
    await page.getByRole('tab', { name: '슬라이드' }).click()
    await app.button('새 덱').click()
    await app.button('만들고 입력창에 넣기').click()
    // Waits for the text that asks for a topic, which is the end state of this screen: the dialog
    // stays open because no topic was entered.
    await page.getByText('주제를 적어 주세요').waitFor()
    return page
  },

  'the slide viewer of another PC, with the menu of a slide': async (app: ApplicationPage) => {
    const page = await openSlidesSheet(app, (await withDecks(app)).answers)
    // Each button is looked up inside the dialog, so that buttons of the same name on the page
    // behind it don't match. The first name is a pattern because it ends with the same word for
    // every deck title.
    for (const name of [/ 열기$/, '편집', '장 메뉴 · 1번 슬라이드 메뉴'])
      await page.getByRole('dialog').getByRole('button', { name, exact: true }).click()
    await page.getByRole('menuitem', { name: '복제' }).waitFor()
    return page
  },
}
