// The menus above the message box that choose a conversation's AI and its model, with an engine played by the test.
import type { MethodName, ProviderState, SessionView } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { type Answers, ApplicationPage } from './support/application-page'
import { sessionView } from './support/records'

const app = new ApplicationPage()
const { button } = app

type Provider = NonNullable<SessionView['provider']>

/**
 * An unlocked Claude is the default, and the given fields replace its values.
 */
const viewWithProvider = (provider: Partial<Provider>) =>
  sessionView({ provider: { id: 'claude', locked: false, lacks: [], ...provider } })

/**
 * One AI that is ready, one that is missing, and one that needs a login and can take a key
 * instead.
 */
const SIGNED_OUT: ProviderState[] = [
  { id: 'claude', state: 'ready', version: null, note: null },
  { id: 'codex', state: 'missing', version: null, note: '이 PC에 없어요' },
  { id: 'gemini', state: 'login', version: '0.72.0', note: '키로 켤 수 있어요', apiKey: 'available' },
]
const MODELS = [{ id: 'gemini-3-pro', name: 'Gemini 3 Pro' }]

/** Opens the conversation. Its view changes with each choice that the engine accepts. */
const open = (provider: Partial<Provider>, answers: Answers = {}) => {
  // This is the engine's side of the conversation. Each accepted change builds on the last view,
  // is announced as an event and is also returned as the answer. Choosing Gemini resets the model
  // to null, while another AI leaves it as it was. The answers of a test are spread last, so they
  // replace these.
  let shown = viewWithProvider(provider)
  const change = (changed: Partial<Provider>) => {
    shown = viewWithProvider({ ...shown.provider, ...changed })
    void app.tell({ type: 'session.changed', session: shown })
    return { session: shown }
  }
  return app.openConversation({
    'session.list': () => ({ sessions: [shown] }),
    'providers.status': () => ({ providers: SIGNED_OUT }),
    'session.setProvider': ({ provider: id }) => change({ id, ...(id === 'gemini' && { model: null }) }),
    'session.setModel': ({ model }) => change({ model }),
    ...answers,
  })
}

const menuEntry = (name: string) => app.page.getByRole('menuitemradio', { name })
/**
 * Only calls that change something are compared, in their order. Reads such as providers.status
 * may happen any number of times without breaking a test.
 */
const CHANGES: MethodName[] = ['providers.login', 'session.setProvider', 'session.setModel']
const changeCalls = () => app.calls.filter(([method]) => CHANGES.includes(method))

test('an AI that cannot be used says why, and Gemini is turned on with a key', async () => {
  // A login without a key is told that one is needed. With a key, it succeeds only if the key
  // starts with "x", so "a key" is refused and "xa key" is accepted.
  const page = await open(
    {},
    {
      'providers.login': ({ key }) =>
        key
          ? { ok: key.startsWith('x'), message: '키가 아니에요' }
          : { ok: false, needKey: true, message: '' },
    },
  )
  await button('AI 고르기: Claude').click()
  // Enter on an AI that is missing must do nothing. The call list at the end has no
  // session.setProvider for it.
  await menuEntry('GPT 이 PC에 없어요').press('Enter')
  await page.getByRole('menuitem', { name: 'API 키로 켜고 고르기' }).click()
  const field = page.getByLabel('Gemini API 키')
  await field.fill('a key')
  await field.press('Enter')
  // A refused key stays in its field to be corrected.
  await page.getByRole('alert').filter({ hasText: '키가 아니에요' }).waitFor()
  // Home puts the cursor before the text that was kept, so typing "x" gives "xa key". Had the
  // field been emptied, the last login would carry only "x".
  await field.press('Home')
  await field.press('x')
  await field.press('Enter')

  // No further press is needed: the accepted key also chooses Gemini for the conversation and
  // closes the menu.
  await button('AI 고르기: Gemini').waitFor()
  expect(await page.getByRole('menu').count()).toBe(0)
  expect(changeCalls()).toEqual([
    ['providers.login', { provider: 'gemini' }],
    ['providers.login', { provider: 'gemini', key: 'a key' }],
    ['providers.login', { provider: 'gemini', key: 'xa key' }],
    ['session.setProvider', { key: 's1', provider: 'gemini' }],
  ])
})

test('what the engine refuses is told, and the menu stays with the newest state', async () => {
  let statusReads = 0
  const page = await open(
    {},
    {
      'providers.status': () => {
        // The old count is compared, so only the first read fails and every later one succeeds.
        if (statusReads++ === 0) throw new Error()
        return { providers: SIGNED_OUT }
      },
      'session.setProvider': () => {
        throw new Error('이미 시작했어요')
      },
    },
  )
  await button('AI 고르기: Claude').click()
  await page.getByRole('menuitem', { name: '다시 시도' }).waitFor()
  // The status is still unknown, so the entry carries no note and the choice reaches the engine,
  // which refuses it. Afterwards the entry shows the note from a newer status.
  await menuEntry('GPT').press('Enter')
  await page.getByRole('alert').filter({ hasText: '이미 시작했어요' }).waitFor()
  // Opening the menu again refreshes the engine's cached status, so a program that was installed meanwhile is found.
  await menuEntry('GPT 이 PC에 없어요').press('Escape')
  await button('AI 고르기: Claude').click()
  await expect.poll(() => app.called('providers.status').at(-1)).toEqual({ refresh: true })
})

test('the model changes at any time, and the AI no more once the conversation has begun', async () => {
  // The conversation knows only the model's id. The readable name comes from this status.
  const gemini: ProviderState = { id: 'gemini', state: 'ready', version: null, note: null, models: MODELS }
  const page = await open(
    { id: 'gemini', locked: true, model: 'gemini-3-pro' },
    { 'providers.status': () => ({ providers: [gemini] }) },
  )
  await page.locator('[data-tooltip^="이 대화는 Gemini로 시작했어요"]').waitFor()
  // In a locked conversation the AI is only named, with a tooltip that gives the reason, and there
  // is no button to choose another.
  expect(await button(/^AI 고르기/).count()).toBe(0)

  // The button first shows the bare id. Once the status has been read, the same button shows
  // "Gemini 3 Pro".
  await button('모델 고르기: gemini-3-pro').click()
  await button('모델 고르기: Gemini 3 Pro').waitFor()
  await menuEntry('기본 모델').click()
  await button('모델 고르기: 기본 모델').waitFor()
  await page.keyboard.type('ok') // The message box has the focus again.
  expect(await app.messageBox().inputValue()).toBe('ok')
  // The default model is sent as null, not as an id.
  expect(changeCalls()).toEqual([['session.setModel', { key: 's1', model: null }]])
})
