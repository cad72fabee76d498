import type { EngineClient } from '@pelmoria/contract'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import type { ChatContext } from '../chat'
import { emptyChat } from '../chat/chat-state'
import { ImageList } from '../generation/list/image-list'
import { filesTab } from './files/entry'
import { Rail } from './rail'

test('without a place in the header, the buttons stand upright beside the chat', () => {
  const client = {} as EngineClient
  const chat = {
    state: emptyChat({ kind: 'zun' }),
    view: null,
    toolbarSlot: null,
    followUp: () => {},
    docs: { list: { docs: [] } } as unknown as ChatContext['docs'],
    slides: { sessionKey: null, shown: false } as ChatContext['slides'],
    graphs: {
      shown: { image: false, video: false },
      list: new ImageList(null),
      count: { image: 0, video: 0 },
    },
    mods: { mods: [], available: false, allOff: false, reload: () => {}, set: () => {} },
    onStopAi: () => {},
  }
  const html = renderToStaticMarkup(<Rail tabs={[filesTab]} client={client} chat={chat} />)
  expect(html).toMatch(/role="tablist".*aria-orientation="vertical".*aria-label="파일"/)
})
