/*
 * Gives the canvas tab its content from plain data and opens it in the application under test. A
 * test names its frames, cards and boards; `withCanvas` turns them into engine answers, and
 * `openCanvas` starts a conversation with those answers and switches to the tab. `CANVAS_SCREENS`
 * builds on both, and its entries wait for visible content before they return the page.
 */
import type { DesignFrame, WorkFile } from '@pelmoria/contract'
import { BAKERY_BOARD, BAKERY_SCREENS } from '@pelmoria/stand-ins/demo'
import type { Locator, Page } from 'playwright-core'
import type { Answers, ApplicationPage } from './application-page'
import { foreignFrame } from './foreign-frame'

export const designFrame = (name: string, html: string, more: Partial<DesignFrame> = {}): DesignFrame => ({
  name,
  html,
  width: 390,
  height: 844,
  group: '빵 예약',
  deck: null,
  transition: null,
  from: null,
  hidden: false,
  updatedAt: 1,
  comments: [],
  ...more,
})

interface Content {
  frames?: DesignFrame[]
  cards?: DesignFrame[]
  boards?: WorkFile[]
}

export const BAKERY: Content = {
  frames: Object.entries(BAKERY_SCREENS).map(([name, html]) => designFrame(name, html)),
  boards: [{ name: 'spring-event.json', text: JSON.stringify(BAKERY_BOARD), updatedAt: 1 }],
}

/**
 * The handlers return the given arrays themselves, so a test that changes an array later changes
 * the next answer too. Boards go out only for the kind "board"; another kind gets an empty list.
 */
export const withCanvas = ({ frames = [], cards = [], boards = [] }: Content): Answers => ({
  'design.list': () => ({ dir: '/가게/.pelmoria/design', frames }),
  'designSystem.list': () => ({ dir: '/가게/.pelmoria/design-system', frames: cards }),
  'canvas.places': () => ({ sections: {}, updatedAt: null }),
  'work.list': ({ kind }) => ({ dir: '/가게/.pelmoria/boards', files: kind === 'board' ? boards : [] }),
})

export const openCanvas = async (
  app: ApplicationPage,
  content: Content,
  more: Answers = {},
): Promise<Page> => {
  // `more` is spread last, so a test can replace a single canvas answer and keep the others.
  const page = await app.openConversation({ ...withCanvas(content), ...more })
  await page.getByRole('tab', { name: '캔버스' }).click()
  return page
}

/** The frame that shows a design, without the one that covers it until it is drawn. */
export const designIn = (page: Page, name: string): Locator =>
  foreignFrame(page.locator('[data-stage-page="live"]'), name)

export const CANVAS_SCREENS: Record<string, (app: ApplicationPage) => Promise<Page>> = {
  'the empty canvas': async (app) => {
    const page = await openCanvas(app, {})
    await app.button('새 화이트보드').waitFor()
    return page
  },

  'the canvas with an open note and the plan': async (app) => {
    const page = await openCanvas(app, BAKERY)
    await app.button('화이트보드').click()
    await page.getByText('딸기 크림빵은 하루 40개만').dblclick()
    await app.button('일정').click()
    await page.getByRole('table').waitFor()
    return page
  },
}
