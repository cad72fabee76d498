import type { EngineClient } from '@pelmoria/contract'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { MessageCard } from './message-card'

test.each([
  ['국세청 <a@example.com>', '국세청', 'a@example.com'],
  ['"국세청 <tax@example.org>" <a@example.com>', '국세청', 'a@example.com'],
  ['a@example.com', 'a@example.com', ''],
])('an opened mail from %s shows who sent it', (from, name, address) => {
  const message = {
    ...{ id: 'm', draftId: null, from, to: '', cc: '', bcc: '', replyRecipient: from, subject: '', date: 0 },
    ...{ text: '본문', attachments: [], draft: false, editable: false, autopilot: false, mine: false },
  }
  const markup = renderToStaticMarkup(
    <MessageCard client={{} as EngineClient} accountId="a" message={message} startsOpen>
      {null}
    </MessageCard>,
  )
  const [author = '', ...lines] = markup
    .replace(/<[^>]*>/g, '\n')
    .split(/\n+/)
    .filter(Boolean)
  expect(author).toContain(name)
  expect(lines).toEqual([address, '본문'].filter(Boolean))
})
