import { holdsLongText, jsonPieces } from '@pelmoria/contract'
import type { PageTarget } from './chromium-host'
import { FOR_EVER_MS } from './devtools'
import type { FromPage, ToPage } from './in-page/messages'
import { BINDING, RECEIVER } from './in-page/script'
import { wireFormat } from './in-page/wire-format'
import type { OneTimeText, OneTimeTexts } from './one-time-texts'
import { pageClipboard } from './page-clipboard'
import { tryMicrophone } from './page-microphone'

const wire = wireFormat()
const RECEIVE = `function (text) { ${RECEIVER}.receive(text) }`
/** Fetches a message in the page. Returns false if that fails, so that the message is sent in another way. */
const FETCH = `function (path) {
  return fetch(path, { signal: AbortSignal.timeout(30000) })
    .then((response) => (response.ok ? response.text() : Promise.reject()))
    .then((text) => ${RECEIVER}.receive(text), () => false)
}`

/** The page fetches messages of at least this many characters: the DevTools protocol takes several times as long. */
const LARGE = 100_000

interface PageLinkOptions {
  target: PageTarget
  oneTime: OneTimeTexts
  script: string
  /** Called when one of our documents has loaded. */
  onLoad(): void
  /** `answer` replies to the document that sent the message, never to a later one. */
  receive(message: FromPage, answer: (message: ToPage) => void): void
}

/** The script context of a document. `id` is unique only within one process of the browser. */
interface World {
  id: number
  uniqueId: string
  /** Set while the document fetches a large message. Later messages wait here to keep their order. */
  waiting?: OneTimeText[]
}

/** The connection to the page of one window. */
export class PageLink {
  /** The script context of the top frame, if its document is ours. */
  private world: World | undefined
  /** The context of the document that has run our script. */
  private scripted: World | undefined
  /** Messages wait here until the page has loaded. */
  private queued: ToPage[] | undefined = []

  /** Resolves when our document has started; rejects if the window closes before that. */
  readonly arrived: Promise<void>

  constructor(private readonly options: PageLinkOptions) {
    const { session, id, origin } = options.target
    let resolveArrived = () => {}
    this.arrived = new Promise((resolve, reject) => {
      resolveArrived = resolve
      void options.target.closed.then(() => reject(new Error('the window closed without its page')))
    })
    this.arrived.catch(() => {}) // only the first window's caller awaits it
    session.on('Runtime.executionContextCreated', ({ context }) => {
      const { frameId, isDefault } = context.auxData as { frameId: string; isDefault: boolean }
      if (frameId === id && isDefault) this.world = context.origin === origin ? context : undefined
    })
    session.on('Runtime.bindingCalled', ({ name, executionContextId, payload }) => {
      const { world } = this
      // Frames inside the page can call the binding too.
      if (name !== BINDING || !world || executionContextId !== world.id) return
      const message = wire.unpack(payload) as FromPage
      if (message.type === 'document') {
        this.scripted = world
        this.allowCloseQuestion(world)
        resolveArrived()
      }
      options.receive(message, (answer) => this.send(world, answer))
    })
    session.on('Page.loadEventFired', () => {
      const { queued, world } = this
      if (!world || world !== this.scripted) return // a document without our script is about to be replaced
      this.queued = undefined
      for (const message of queued ?? []) this.send(world, message)
      options.onLoad()
    })
  }

  /** Installs our script. Resolves when it is certain that the document runs it before its own scripts. */
  async prepare(): Promise<void> {
    const { target, script } = this.options
    const { session, url } = target
    await Promise.all([
      session.send('Page.enable'),
      session.send('Runtime.enable'),
      // By default the browser parses every script twice, to know the lines of errors, which we do not need.
      session.send('Runtime.setMaxCallStackSizeToCapture', { size: 0 }),
      session.send('Runtime.addBinding', { name: BINDING }),
      session.send('Page.addScriptToEvaluateOnNewDocument', { source: script }),
    ])
    // Load the page again if its document began without our script. An error means that the document was just replaced,
    // and the new one has the script.
    const missed = await session
      .send('Runtime.evaluate', { expression: `document.URL !== 'about:blank' && !globalThis.${RECEIVER}` })
      .then(({ result }) => result.value)
      .catch(() => false)
    if (missed) await session.send('Page.navigate', { url })
  }

  /** Sends the message once the page has loaded and its listeners are registered. */
  push(message: ToPage): void {
    if (this.queued) this.queued.push(message)
    else if (this.world) this.send(this.world, message)
  }

  requestFocusState(): void {
    if (this.world) this.evaluate(this.world.uniqueId, `${RECEIVER}.tellState()`)
  }

  /** A page in a hidden window counts as visible and is still drawn. This attribute lets it stop its animations. */
  markOffScreen(off: boolean): void {
    const mark = `document.documentElement.toggleAttribute('data-off-screen', ${off})`
    if (this.world) this.evaluate(this.world.uniqueId, mark)
  }

  setMuted(on: boolean): void {
    if (this.world) this.evaluate(this.world.uniqueId, `${RECEIVER}.setMuted(${on})`)
  }

  /** The path on disk of a file that the page has chosen. */
  async pathOf(id: number): Promise<string | null> {
    const { session } = this.options.target
    const { result } = await session.send('Runtime.evaluate', { expression: `${RECEIVER}.takeFile(${id})` })
    if (!result.objectId) return null
    const { path } = await session.send('DOM.getFileInfo', { objectId: result.objectId })
    return path || null
  }

  microphoneAllowed() {
    return tryMicrophone(this.options.target.session)
  }

  get clipboard() {
    return pageClipboard(this.options.target.session)
  }

  /** Fakes a user gesture. Without one, the browser does not let the page ask before its window closes. */
  private allowCloseQuestion({ uniqueId }: World): void {
    this.queued ??= [] // messages wait until this document has loaded
    this.evaluate(uniqueId, '0', true)
  }

  /** Converts a message of megabytes to JSON piece by piece, so that it does not block this process. */
  private send(world: World, message: ToPage): void {
    const value = wire.marked(message)
    const pieces = holdsLongText(value) && { [Symbol.iterator]: () => jsonPieces(value) }
    this.sendText(world, pieces || JSON.stringify(value))
  }

  private sendText(world: World, text: OneTimeText): void {
    if (world.waiting) world.waiting.push(text)
    else if (typeof text === 'string' && text.length < LARGE) void this.call(world, RECEIVE, text)
    else void this.sendLarge(world, text)
  }

  /**
   * Lets the page fetch a large message. Only this document gets the path. Later messages wait here to keep their
   * order, and so that the page handles each one in its own task.
   */
  private async sendLarge(world: World, text: OneTimeText): Promise<void> {
    const waiting: OneTimeText[] = []
    world.waiting = waiting
    const fetched = await this.options.oneTime.offer(text, (path) => this.call(world, FETCH, path, true))
    if (fetched === false) void this.call(world, RECEIVE, [...text].join(''))
    world.waiting = undefined
    for (const next of waiting) this.sendText(world, next)
  }

  /** Passes the text as an argument. As part of a script it would be compiled each time. */
  private call(
    { uniqueId }: World,
    functionDeclaration: string,
    value: string,
    wait = false,
  ): Promise<unknown> {
    const params = {
      functionDeclaration,
      arguments: [{ value }],
      uniqueContextId: uniqueId,
      awaitPromise: wait,
    }
    return this.options.target.session
      .send('Runtime.callFunctionOn', params, wait ? FOR_EVER_MS : undefined)
      .then(
        ({ result }) => result.value,
        () => {}, // the document is gone, and its listeners with it
      )
  }

  private evaluate(uniqueContextId: string, expression: string, userGesture = false): void {
    this.options.target.session
      .send('Runtime.evaluate', { expression, uniqueContextId, userGesture })
      .catch(() => {}) // the document is gone, and its listeners with it
  }
}
