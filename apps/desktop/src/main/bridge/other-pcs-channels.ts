/*
 * Passes requests of the main window on to the service for other PCs. Each handler runs through
 * answerWith, which turns results and errors alike into a plain reply, so the page gets the
 * error's text and code as data. Events travel the other way, to the window that `win` returns at
 * that moment.
 */
import { fields, OTHER_PCS_CHANNELS, type OtherPcsAnswer, type OtherPcsEvent, text } from '@pelmoria/contract'
import type { OtherPcs } from '@pelmoria/relay'
import type { AppWindow } from '../platform'
import { type Ipc, push, serve } from './serve'

const PC_ID_MAX = 200
const METHOD_MAX = 100

interface OtherPcsIpc {
  ipc: Ipc
  /** Undefined while no cloud is configured, so that nobody can be signed in. */
  pcs?: Omit<OtherPcs, 'closeAll'>
  onEvent?(listener: (event: OtherPcsEvent) => void): void
  win(): AppWindow | null
}

const checkedText = (value: unknown, max: number): string => {
  // An id of 200 characters passes, one of 201 fails, and so does an empty one.
  if (typeof value !== 'string' || !value || value.length > max) throw new Error('bad_argument')
  return value
}

export function registerOtherPcsIpc({ ipc, pcs, onEvent, win }: OtherPcsIpc): void {
  const answerWith = async <Result>(
    run: (service: NonNullable<typeof pcs>) => Result | Promise<Result>,
  ): Promise<OtherPcsAnswer<Result>> => {
    try {
      // The argument checks happen inside `run`, so their errors become replies too. Without a
      // service they are skipped and the reply is "signed_out".
      return pcs ? { result: await run(pcs) } : { error: 'signed_out' }
    } catch (error) {
      const code = text(fields(error).code)
      // Spreading an undefined or empty code adds nothing, so the reply then has no `code` key.
      return { error: error instanceof Error ? error.message : String(error), ...(code && { code }) }
    }
  }
  const checkedId = (pcId: unknown) => checkedText(pcId, PC_ID_MAX)

  serve(
    ipc,
    OTHER_PCS_CHANNELS,
    { from: win, refused: () => ({ error: 'unauthorized' }) },
    {
      list: () => answerWith((service) => service.list()),
      pair: (_, pcId) => answerWith((service) => service.pair(checkedId(pcId))),
      cancelPair: (_, pcId) => answerWith((service) => service.cancelPair(checkedId(pcId))),
      connect: (_, pcId) => answerWith((service) => service.connect(checkedId(pcId))),
      call: (_, pcId, method, params) =>
        answerWith((service) =>
          service.call(checkedId(pcId), checkedText(method, METHOD_MAX), fields(params)),
        ),
      unpair: (_, pcId) => answerWith((service) => service.unpair(checkedId(pcId))),
    },
  )
  onEvent?.((event) => push(win(), OTHER_PCS_CHANNELS, 'onEvent', event))
}
