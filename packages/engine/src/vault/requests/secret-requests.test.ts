/*
 * Follows a secret request from the agent's card to the stored secret, with values from the
 * browser, from the person or from both. `withRequest` opens a card for `kakao` and offers short
 * helpers to fill, view and answer it. The tests check which value wins, which card receives it,
 * and that a declined card keeps nothing.
 */
import { expect, test } from 'vitest'
import { withVault } from '../../../testing/vault-fixture'
import { SECRET_REQUEST } from '../../approvals'
import { REQUEST_COPY } from './texts'

const CONSOLE = 'https://console.example'

const withRequest = async () => {
  const vault = withVault()
  const { agents, key } = vault
  const request = async (name: string) => {
    const { card, answer } = await vault.ask(SECRET_REQUEST, { name, kind: 'token', fields: ['ID', 'KEY'] })
    // `answer` travels inside an object, so awaiting `request` does not wait for the person's
    // decision.
    return { id: card?.id ?? '', card, answer }
  }
  return {
    ...vault,
    ...(await request('kakao')),
    request,
    fill: (field: string, value: string, by = key) =>
      agents.browser.vaultRequestFill(by, field, value, CONSOLE),
    filled: (id: string) => agents.methods['vault.requestFilled']({ id }),
    // Being async, it turns an error thrown at once into a rejection, which `rejects` needs.
    save: async (id: string, values: Record<string, string>) =>
      agents.methods['vault.answerRequest']({ id, values }),
  }
}

test('what the person types wins over what the browser filled in, and no value is told to anyone', async () => {
  const { id, answer, fill, filled, save, store, events, logged } = await withRequest()
  expect(fill('KEY', 'first-value')).toEqual({ ok: true, name: 'kakao', missing: ['ID'] })
  // `ID` has neither a typed nor a filled value, so storing fails. The card stays pending, and the
  // fills below still reach it.
  await expect(save(id, {})).rejects.toThrow('값이 비어 있어요')
  fill('ID', 'page-value')
  fill('KEY', ' second-value\n')
  // `KEY` comes first because it was filled first; filling it again replaces the value but keeps
  // its place.
  const view = { fields: ['KEY', 'ID'], from: { KEY: CONSOLE, ID: CONSOLE } }
  expect(events.at(-1)).toEqual({ type: 'vault.requestFilled', id, ...view })
  expect(filled(id)).toEqual(view)

  // An empty typed `KEY` counts as not typed, so the browser's value is used. `OTHER` is not on
  // the card and is dropped.
  await save(id, { ID: 'typed-value', KEY: '', OTHER: 'other-value' })
  expect(await answer).toEqual({ behavior: 'allow' })
  expect(store.secretValues()?.filter(({ name }) => name === 'kakao')).toMatchObject([
    { field: 'ID', value: 'typed-value' },
    { field: 'KEY', value: 'second-value' },
  ])
  expect(events.at(-1)).toMatchObject({ type: 'approval.decided', approval: { id, status: 'approved' } })
  // Every sample value ends in `-value`, so one search covers them all.
  expect(JSON.stringify([events, logged])).not.toContain('-value')
})

test('a value goes to the newest card of the conversation that has the field', async () => {
  const { id, request, fill, filled } = await withRequest()
  const newer = await request('naver')
  // Exactly 65,536 characters are still accepted; the list of bad values below has one character
  // more.
  expect(fill('KEY', 'a'.repeat(65_536))).toMatchObject({ name: 'naver' })
  expect([filled(id), filled(newer.id)]).toMatchObject([{ fields: [] }, { fields: ['KEY'] }])

  for (const refusal of [fill('OTHER', 'a'), fill('KEY', 'a', 'project:2')]) {
    expect(refusal).toEqual({ ok: false, why: REQUEST_COPY.noCard })
  }
  for (const value of [' ', 'a\0', 'a'.repeat(65_537)]) {
    expect(fill('KEY', value)).toEqual({ ok: false, why: REQUEST_COPY.badValue })
  }
})

test('a declined card forgets its values and takes no answer', async () => {
  const { id, card, decide, fill, filled, save, item } = await withRequest()
  fill('KEY', 'a')
  decide(card, { decision: 'decline' })
  // Viewing the fills first removes those of cards that are no longer pending.
  expect(filled(id)).toEqual({ fields: [], from: {} })
  await expect(save(id, { ID: 'a', KEY: 'b' })).rejects.toThrow('이 카드는 이미 끝났어요')
  expect(item('kakao')).toBeUndefined()
})
