import { EMPTY_CARD_FIELDS, type EngineClient } from '@pelmoria/contract'
import { afterEach, expect, test, vi } from 'vitest'
import { CardReview } from './card-review'

afterEach(() => void vi.useRealTimers())

test('a review that was left for a day hands its photo over again with what was typed; a second reading keeps the memo', async () => {
  vi.useFakeTimers()
  const image = { mediaType: 'image/png', data: 'AA' }
  const fields = { ...EMPTY_CARD_FIELDS, name: '고친 이름', memo: '박람회' }
  const call = vi.fn(async (method: string) =>
    // An older PC ignores `reader: 'none'` and reads the photo anyway.
    method === 'cards.scan' ? { scanId: 'again', fields: EMPTY_CARD_FIELDS, reader: 'claude' } : {},
  )
  const scan = { scanId: 'first', fields, reader: 'claude', language: null } as const
  const review = new CardReview({ call } as unknown as EngineClient, scan, image)
  vi.advanceTimersByTime(24 * 60 * 60_000)
  await review.save()
  expect(call.mock.calls).toEqual([
    ['cards.scan', { image, reader: 'none' }],
    ['cards.save', { scanId: 'again', fields }],
  ])

  // After a restart the page has no photo that it could send again.
  const taken = new CardReview({ call } as unknown as EngineClient, scan)
  vi.advanceTimersByTime(24 * 60 * 60_000)
  await taken.save()
  expect(call).toHaveBeenLastCalledWith('cards.save', { fields })

  await review.readAgain(image)
  expect(review.state.scan.fields).toEqual({ ...EMPTY_CARD_FIELDS, memo: '박람회' })
})
