// A window whose account has further PCs. The test's engine answers for this PC and for the paired one alike.
import type { OtherPc, OtherPcsEvent, RelayConnectionState } from '@pelmoria/contract'
import type { Answers, ApplicationPage } from './application-page'

export const PHONE = { width: 390, height: 844 }

/**
 * Builds one row of the account's PC list. `more` is spread last, so it overrides the defaults,
 * even the time of creation in `last_seen_at`.
 */
const pcRow = (id: string, name: string, more?: Partial<OtherPc>): OtherPc => ({
  id,
  name,
  is_default: false,
  remote_enabled: true,
  last_seen_at: new Date().toISOString(),
  relay_host_id: id,
  host_public_key: id,
  created_at: '',
  paired: false,
  ...more,
})

/**
 * Returns source code, because the shell's side must exist inside the page. This window is
 * `laptop`, and only `office` starts out paired.
 */
const otherPcsScript = () => {
  const pcs = [
    pcRow('office', '사무실 PC', { is_default: true, paired: true }),
    pcRow('laptop', '노트북'),
    pcRow('studio', '작업실 PC'),
    pcRow('old', '옛 PC', { last_seen_at: null }),
  ]
  // The braces form a block, so `listeners` stays private to the script and only `tellPcs` becomes
  // global. `pelmoriaShell` must already exist when this runs.
  return `{
    const listeners = new Set()
    globalThis.tellPcs = (event) => listeners.forEach((listener) => listener(event))
    pelmoriaShell.otherPcs = {
      list: async () => ({ result: ${JSON.stringify({ selfId: 'laptop', pcs })} }),
      pair: async () => ({ result: { kind: 'requested', code: '042917' } }),
      cancelPair: async () => ({}),
      unpair: async () => ({}),
      connect: async () => ({ result: 'connected' }),
      call: (pcId, method, params) =>
        callEngine(method, { ...params, pcId }).then((result) => ({ result }), ({ message }) => ({ error: message })),
      onEvent: (listener) => (listeners.add(listener), () => listeners.delete(listener)),
    }
  }`
}

export const openWithOtherPcs = (app: ApplicationPage, answers?: Answers) =>
  app.open(answers, { script: otherPcsScript() })

export const pickPc = async (app: ApplicationPage, name: string) => {
  await app.button(/^PC 고르기/).click()
  await app.page.getByRole('menuitemradio', { name }).click()
}

/** Shows the paired PC's screen. Its calls have a `pcId` among their params. */
export const openOtherPc = async (app: ApplicationPage, answers?: Answers) => {
  // The script is installed while the page opens, so the list is there before the menu is used.
  const page = await openWithOtherPcs(app, answers)
  await pickPc(app, '사무실 PC')
  // Without this wait, a test could act before the page shows the encrypted connection.
  await page.getByText('암호화 연결됨 · 사무실 PC').waitFor()
  return page
}

/**
 * The event travels as JSON within the expression, so it may hold only JSON values.
 */
export const tellOfPcs = (app: ApplicationPage, event: OtherPcsEvent) =>
  app.page.evaluate(`tellPcs(${JSON.stringify(event)})`)

export const tellConnection = (app: ApplicationPage, state: RelayConnectionState) =>
  tellOfPcs(app, { type: 'state', pcId: 'office', state })
