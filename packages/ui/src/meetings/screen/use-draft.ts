import type { EngineClient } from '@pelmoria/contract'
import { useState } from 'react'
import { draftKeyOf } from '../../chat/composer/draft-key'
import { keptWork } from '../../unsaved'

/** What is being written in a meeting. It outlives the screen, which the person may leave in the middle of it. */
export const useDraft = <Draft extends { text: string }>(
  client: EngineClient,
  { id, kind }: { id: string; kind: 'note' | 'question' },
  empty: Draft,
) => {
  const place = `${draftKeyOf(client, id)}:${kind}`
  const read = () => keptWork.get<Draft>(place) ?? empty
  const [draft, setDraft] = useState(read)
  const change = (next: (now: Draft) => Draft) => {
    const changed = next(read())
    keptWork.put(place, changed.text ? changed : undefined)
    setDraft(changed)
  }
  return [draft, change] as const
}
