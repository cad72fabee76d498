import type { EngineClient } from '@pelmoria/contract'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { emptyChat } from '../chat/chat-state'
import { filesTab } from './files/entry'
import { Rail } from './rail'

test('without a place in the header, the buttons stand upright beside the chat', () => {
  const chat = {
    state: emptyChat({ kind: 'zun' }),
    view: null,
    toolbarSlot: null,
    followUp: () => {},
    openDoc: () => {},
    deckAsk: { pick: undefined, ask: () => {}, clear: () => {} },
    slidesKey: null,
    mods: { mods: [], available: false, allOff: false, reload: () => {}, set: () => {} },
    onStopAi: () => {},
  }
  const html = renderToStaticMarkup(<Rail tabs={[filesTab]} client={{} as EngineClient} chat={chat} />)
  expect(html).toMatch(/role="tablist".*aria-orientation="vertical".*aria-label="파일"/)
})
