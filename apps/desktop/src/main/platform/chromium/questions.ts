import { randomUUID } from 'node:crypto'
import type { Display, QuestionOptions } from '../desktop-platform'
import { centred } from '../displays'
import type { NativeWindows } from '../os/native-windows'
import { showMessage } from '../os/system-dialogs'
import { BrowserWindow } from './browser-window'
import type { ChromiumHost } from './chromium-host'
import { answerOf, cancelOnEscape, questionPage } from './question-page'

const SIZE = { width: 480, height: 280 }

/** Asks the person questions, each in a small window on the display with the pointer. */
export class Questions {
  constructor(
    private readonly deps: { host: ChromiumHost; screen: NativeWindows },
    private readonly displayAtPointer: () => Promise<Display>,
    private readonly dialogPids: Set<number>,
  ) {}

  async ask(options: QuestionOptions): Promise<number> {
    const { host } = this.deps
    const page = `question/${randomUUID()}.html`
    host.generatedFiles.set(`/${page}`, { type: 'text/html; charset=utf-8', body: questionPage(options) })
    try {
      // Older browsers do not know the displays before a window is open.
      const display = await this.displayAtPointer().catch(() => undefined)
      const place = display ? centred(SIZE, display.workArea) : SIZE
      return await new Promise<number>((resolve, reject) => {
        const window = new BrowserWindow(
          { page, title: options.title, background: '#ffffff', ...place },
          {
            ...this.deps,
            bridge: cancelOnEscape,
            mayReload: () => false,
            receive: (message) => {
              if (message.type !== 'leave') return
              resolve(answerOf(message.url, options))
              void window.destroy()
            },
          },
        )
        window.on('closed', () => resolve(options.cancelId))
        window.open().then(() => window.listen(), reject)
      })
    } finally {
      host.generatedFiles.delete(`/${page}`)
    }
  }

  /**
   * Shows the question as a message if the system can do that. Without a window it cannot be answered, and counts as
   * cancelled.
   */
  async askWithoutWindow(options: QuestionOptions, mayShow: boolean): Promise<number> {
    const text = [options.message, options.detail].filter(Boolean).join('\n\n')
    console.error(`[pelmoria] ${text}`)
    if (mayShow) await showMessage(this.dialogPids, options.title, text)
    return options.cancelId
  }
}
