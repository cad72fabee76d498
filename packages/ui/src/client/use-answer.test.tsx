import type { EngineClient } from '@pelmoria/contract'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { useAnswer } from './use-answer'

const Owners = ({ client, params }: { client: object; params: object | null }) =>
  useAnswer(client as EngineClient, 'github.owners', params).answer?.owners

const remembering = { peek: () => ({ owners: ['remembered'] }) }

test.each([
  ['a client that remembers', remembering, {}, 'remembered'],
  ['a client that does not', {}, {}, ''],
  ['no question', remembering, null, ''],
])('the first render with %s', (_, client, params, shown) => {
  expect(renderToStaticMarkup(<Owners client={client} params={params} />)).toBe(shown)
})
