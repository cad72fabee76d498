import type { EngineEvent, MethodName, MethodParams, MethodResult, SetupStatus } from '@pelmoria/contract'
import type { BrowserContextOptions, Page } from 'playwright-core'
import { builtPages } from './built-pages'
import { GUIDE_OFF } from './guide-off'
import { conversation, projectView, sessionView } from './records'

/** The engine's answer to each method that a test simulates. */
export type Answers = {
  [Method in MethodName]?: (
    params: MethodParams<Method>,
  ) => MethodResult<Method> | Promise<MethodResult<Method>>
}

/** The default answers: a person with one project and one conversation in it. */
const ANSWERS: Answers = {
  'accounts.list': () => ({ accounts: [], auto: true }),
  'checks.list': () => ({ checks: [], briefingAt: '08:00', events: [] }),
  'project.list': () => ({ projects: [projectView()] }),
  'session.list': () => ({ sessions: [sessionView()] }),
  'session.history': ({ key }) => conversation({ key }),
  'session.threads': () => ({ threads: [] }),
  'zun.history': () => conversation(),
}

interface Shell {
  pickFolder?: () => string
  /** Receives the file's name. */
  pathForFile?: (name: string) => string | null
}

interface Options {
  shell?: Shell
  /** Runs in the page before its own scripts, to extend `pelmoriaShell`. */
  script?: string
  /** The test itself answers `setup.status`. By default no program is missing, and the call is not recorded. */
  newPc?: boolean
  /** The first-run guide is switched on. */
  guide?: boolean
}

/** The page's connections to the engine and to the desktop, answered by the test. */
const BRIDGE = `{
  const listeners = new Set()
  globalThis.tell = (event) => listeners.forEach((listener) => listener(event))
  globalThis.pelmoria = {
    version: 9,
    call: (method, params) => callEngine(method, params),
    onEvent: (listener) => {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
  }
  globalThis.pelmoriaShell = {
    pickFolder: () => callShell('pickFolder'),
    pathForFile: ({ name }) => callShell('pathForFile', name),
  }
}`

/** Every window calls these methods when it opens. They are recorded only if the test answers them. */
const ASKED_AT_OPENING: MethodName[] = [
  'rooms.live.status',
  'rooms.me',
  'meeting.list',
  'mods.list',
  'skills.list',
  'designSystem.list',
  'image.list',
  'work.list',
]

const READY: SetupStatus = { ready: true, items: [], login: 'done' }

/** The page of the main window, with a simulated engine. Create one at the top of a test file. */
export class ApplicationPage {
  /** All calls of the page to the engine. */
  calls: [method: MethodName, params: object][] = []
  /** The engine's answers. A test may change them while the page is open. */
  answers: Answers = {}
  private opened: Page | undefined
  /** Opens another of the built pages, without an engine. */
  readonly openBuilt: ReturnType<typeof builtPages>

  constructor(look: BrowserContextOptions = {}) {
    this.openBuilt = builtPages(look)
  }

  get page(): Page {
    if (!this.opened) throw new Error('No page is open.')
    return this.opened
  }

  /** Opens the page. `answers` adds to the default answers, or replaces them. */
  open = async (
    answers: Answers = {},
    { shell = {}, script = '', newPc = false, guide = false }: Options = {},
  ): Promise<Page> => {
    this.calls = []
    this.answers = { ...ANSWERS, ...answers }
    this.opened = await this.openBuilt('index.html', {
      prepare: async (page) => {
        this.opened = page
        await page.exposeFunction('callEngine', (method: MethodName, params: object) =>
          method === 'setup.status' && !newPc ? READY : this.answer(method, params),
        )
        await page.exposeFunction(
          'callShell',
          (operation: keyof Shell, name: string) => shell[operation]?.(name) ?? null,
        )
        await page.addInitScript(`${BRIDGE}\n${guide ? '' : GUIDE_OFF}\n${script}`)
      },
    })
    if (!newPc) await this.opened.getByRole('navigation').first().waitFor() // Wait until the setup screen is passed.
    return this.opened
  }

  /** Opens the page as in an ordinary browser, without the connections to engine and desktop. */
  openAlone = () => this.openBuilt('index.html')

  /** Opens the page with the conversation of `sessionView` on screen. */
  openConversation = async (answers?: Answers, options?: Options): Promise<Page> => {
    const page = await this.open(answers, options)
    await this.button('가게').click()
    await this.button(/^메뉴( |$)/).click()
    return page
  }

  /** Sends an event of the engine to the page. */
  tell = (event: EngineEvent) => this.page.evaluate(`tell(${JSON.stringify(event)})`)

  /** The params of all calls of a method. */
  called = (method: MethodName) => this.calls.filter(([name]) => name === method).map(([, params]) => params)

  /** Waits for a new button with this label, and tells whether it gets a click that is made at once. */
  catchesClickAtOnce = (label: string) =>
    this.page.evaluate<boolean>(`new Promise((resolve) => {
      new MutationObserver(() => {
        const button = [...document.querySelectorAll('button')].find((one) => one.innerText === '${label}')
        if (!button) return
        const { x, y, width, height } = button.getBoundingClientRect()
        resolve(button.contains(document.elementFromPoint(x + width / 2, y + height / 2)))
      }).observe(document.body, { childList: true, subtree: true })
    })`)

  button = (name: string | RegExp) => this.page.getByRole('button', { name, exact: true })
  messageBox = () => this.page.getByRole('textbox', { name: '메시지 입력' })

  private answer = (method: MethodName, params: object) => {
    const answer = this.answers[method] as ((params: object) => unknown) | undefined
    if (answer || !ASKED_AT_OPENING.includes(method)) this.calls.push([method, params])
    if (!answer) throw new Error(`unknown method: ${method}`)
    return answer(params)
  }
}
