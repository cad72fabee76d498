/*
 * Tests when a run may begin and who has to agree to its price. An agent's run needs a quote that
 * was approved beforehand, while the person's run starts at once and asks only when a limit would
 * be passed. The tests change the graph, the clock or the spending between the price and the
 * start, and then check that an outdated approval buys nothing. The last ones cover stopping the
 * service and handing a conversation over.
 */
import { utimesSync } from 'node:fs'
import path from 'node:path'
import { describe, expect, test, vi } from 'vitest'
import { openImageService, paint } from '../../../testing/image-service'
import { exceededCaps } from './spend-caps'
import { IMAGE_COPY } from './texts'

/** Calls "image_run" as an agent does: price, approval, run. */
const agentOf = ({ service, cwd }: ReturnType<typeof openImageService>, sessionKey = 'a') => {
  // Both helpers pass the same session, folder and name, because a quote is found again only under
  // the same call.
  const price = (name: string, more = {}) => service.requests.estimateLine(sessionKey, cwd, { name, ...more })
  const run = (name: string, more = {}) => service.requests.run(sessionKey, { cwd, name, ...more })
  return { price, run }
}

describe('an agent’s run', () => {
  test('begins only as it was priced and allowed, and only once', async () => {
    const opened = openImageService()
    const { clock, write, painter } = opened
    const { price, run } = agentOf(opened)
    write('ad', [paint('p')])
    const refused = () => expect(run('ad')).rejects.toThrow(IMAGE_COPY.requote)

    await refused()
    const quote = await price('ad')
    expect(quote).toMatchObject({ usd: 0.1, summary: '이미지 실행 · ad · 모델 호출 1번 · 예상 $0.100' })
    await refused() // priced, but not approved

    // Approves the card for one picture. The graph has two by the time it runs, so the hash no
    // longer matches, and the refused attempt uses up the quote.
    quote?.allowed?.()
    const other = await price('ad') // a second card for the same graph
    write('ad', [paint('p'), paint('q')])
    const dearer = await price('ad')
    await refused() // the card said one picture
    other?.allowed?.()
    // One millisecond more than a quote lives after its approval.
    clock.sleep(30 * 60_000 + 1)
    await refused()

    dearer?.allowed?.()
    // The pictures and the price stay the same, but the hash covers the whole graph, so even this
    // change needs a new card.
    write('ad', [paint('p'), paint('q')], 'a title')
    await refused()
    expect(painter.calls).toBe(0)

    const slow = await price('ad')
    // Longer than the 30 minutes of a quote, which count from the approval and not from the
    // pricing.
    clock.sleep(45 * 60_000) // the card stays open while the person is away
    slow?.allowed?.()
    // `take` removes the quote as it hands it out, so the second of two simultaneous calls finds
    // none.
    const [first, second] = await Promise.allSettled([run('ad'), run('ad')])
    expect([first.status, second.status]).toEqual(['fulfilled', 'rejected'])
  })

  test('fifty that are priced together never pass a limit unasked', async () => {
    const opened = openImageService({ usd: 0.3 })
    const { service, cwd, write, painter } = opened
    // The conversation's limit is far away, so only the daily one can be reached.
    service.deps.spend.setSettings({ dailyCapUsd: 5, conversationCapUsd: 100 })
    // No picture is ever finished, so the runs that have begun must count towards the limit before
    // anything is booked.
    painter.hold = new Promise(() => {})
    const names = Array.from({ length: 50 }, (_, i) => `ad ${i}`)
    for (const name of names) write(name, [paint(name.replace(' ', '-'))])
    const { price, run } = agentOf(opened)
    const quotes = await Promise.all(names.map((name) => price(name)))
    // Each run alone costs $0.30 and fits into $5, so no card warns of a limit.
    expect(quotes.some((quote) => quote?.overCap)).toBe(false)
    for (const quote of quotes) quote?.allowed?.()

    const runs = await Promise.allSettled(names.map((name) => run(name)))
    // 16 × $0.30 = $4.80, and a seventeenth would make $5.10.
    expect(runs.filter(({ status }) => status === 'fulfilled')).toHaveLength(16) // $4.80
    const late = runs.findIndex(({ status }) => status === 'rejected')
    expect(runs[late]).toMatchObject({ reason: { message: IMAGE_COPY.requote } })
    // The next call names the limit on its card and then runs.
    const again = await price(names[late] ?? '')
    // The card shows $0.00 for today because the 16 open runs have not been booked yet.
    expect(again?.summary).toContain('하루 한도 $5.00를 넘어요 (오늘 $0.00 씀)')
    again?.allowed?.()
    await run(names[late] ?? '')
    expect(service.runs.live.inFolder(cwd)).toHaveLength(17)
  })
})

describe('the person’s run', () => {
  test('begins at once within the limits, and otherwise when they agree to the card', async () => {
    const opened = openImageService()
    const { service, cwd, asked, write, logged } = opened
    // One picture at $0.10 fits, and a second on the same day would make $0.20.
    service.deps.spend.setSettings({ dailyCapUsd: 0.15 })
    const request = (name: string, more = {}) => service.requests.request('a', { cwd, name, ...more })
    write('ad', [paint('p')])
    const { runId, approvalId } = await request('ad')
    expect(approvalId).toBeUndefined()
    await expect(request('ad')).rejects.toThrow(IMAGE_COPY.busy('ad', runId))
    expect(await service.runs.waitFor(cwd, runId, 1000)).toMatchObject({ status: 'done', by: 'person' })
    expect(await request('ad')).toEqual({ runId: expect.any(String) }) // nothing has to be paid any more

    write('two', [paint('q')])
    const second = await request('two')
    expect(second.approvalId).toBe('card-1')
    expect(asked[0]).toMatchObject({ tool: 'image:run', input: { graph: 'two', usd: 0.1 } })
    expect(asked[0]?.summary).toMatch(/예상 \$0\.100 · 하루 한도 \$0\.15를 넘어요 \(오늘 \$0\.10 씀\)$/)
    // The id is given out with the card, before a run exists under it.
    expect(service.runs.view(cwd, second.runId)).toBeUndefined()
    asked[0]?.answer(true)
    await vi.waitFor(() => expect(service.runs.view(cwd, second.runId)).toMatchObject({ status: 'done' }))

    write('three', [paint('r')])
    const third = await request('three')
    // Changes the graph while its card is open, so the agreement covers a different graph.
    write('three', [paint('r'), paint('s')])
    asked[1]?.answer(true)
    const reason = { id: third.runId, error: IMAGE_COPY.requote }
    await vi.waitFor(() => expect(logged).toContainEqual(['image.run.not-started', reason]))
    // The person agreed to the run, so they are told that it did not start.
    expect(logged.at(-1)).toEqual(['note', { text: IMAGE_COPY.notStarted('three') }])
    // Two pictures at $0.10. The run that did not start has cost nothing.
    expect(service.deps.spend.today()).toBe(0.2)
  })

  test('pays what their button said, for the graph that they saw', async () => {
    const { service, cwd, asked, write, painter } = openImageService()
    const run = (seen?: { version?: number; usd?: number }) =>
      service.requests.request('a', { cwd, name: 'ad' }, seen)
    write('ad', [paint('p')])
    const seen = { version: (await service.runs.plan({ cwd, name: 'ad' })).version, usd: 0.1 }
    // The file time is given in seconds, so 1 becomes version 1000 in milliseconds, as used below.
    utimesSync(path.join(cwd, '.pelmoria/image/ad.json'), 1, 1) // as if the agent had rewritten the graph
    await expect(run(seen)).rejects.toThrow('지금 예상 $0.100')
    // The version is right this time, but the price on the button is below the $0.10 now due.
    await expect(run({ version: 1000, usd: 0.013 })).rejects.toThrow(IMAGE_COPY.changed(0.1))
    expect([painter.calls, asked.length]).toEqual([0, 0])
    await run({ version: 1000, usd: 0.1 })
    await vi.waitFor(() => expect(painter.calls).toBe(1))
    // Without `seen` there is nothing to compare. The retries bridge the time in which the first
    // run still keeps the graph busy.
    await vi.waitFor(() => run()) // as an older phone calls it
  })

  test('that was agreed to asks again when other runs have used up a limit meanwhile', async () => {
    const { service, cwd, asked, write } = openImageService()
    const { spend } = service.deps
    // A picture for $0.10 passes the conversation's limit at once but not the daily one, so the
    // first card names only the former.
    spend.setSettings({ dailyCapUsd: 10, conversationCapUsd: 0.05 })
    write('ad', [paint('p')])
    const { runId } = await service.requests.request('a', { cwd, name: 'ad' })
    expect(asked[0]?.summary).toContain('이 대화의 한도 $0.05를 넘어요 (지금까지 $0.00)')
    // Booked to another conversation, so only the day is affected: $9.95 + $0.10 = $10.05. The
    // first agreement did not include that limit.
    spend.record({ sessionKey: 'b', runId: 'other', nodeId: 'n', usd: 9.95 })
    asked[0]?.answer(true)
    await vi.waitFor(() => expect(asked).toHaveLength(2))
    expect(asked[1]?.summary).toContain('하루 한도 $10.00를 넘어요 (오늘 $9.95 씀)')
    asked[1]?.answer(true)
    // The run keeps its first id through both cards.
    await vi.waitFor(() => expect(service.runs.view(cwd, runId)?.status).toBe('done'))
  })
})

test.each([
  ['a clip that is still being made', {}, {}, ['day', 'conversation']],
  ['no clip twice, for which the run itself is to wait', {}, { clip: 'ordered' }, []],
  ['what another PC was promised', { sessionKey: null }, {}, ['day']],
])('the limits count %s', (_, ordered, wanted, passed) => {
  const { spend } = openImageService().service.deps
  spend.setSettings({ dailyCapUsd: 2.05, conversationCapUsd: 2.05 })
  spend.recordOrder({ runId: 'r', nodeId: 'n', sessionKey: 'a', ...ordered }, 'ordered', 2)
  // The order of $2 and the picture for $0.10 make $2.10, above $2.05. In the second case the
  // wanted node is the ordered clip itself, so the $2 are not added. An order without a session
  // counts for the day only.
  const caps = exceededCaps(spend, [{ nodeId: 'p', usd: 0.1, ...wanted }], 'a')
  expect(caps.map(({ cap }) => cap)).toEqual(passed)
})

test('nothing begins after the stop, which waits for what runs', async () => {
  const opened = openImageService()
  const { service, cwd, core, painter, write } = opened
  const { price, run } = agentOf(opened)
  painter.hold = new Promise(() => {})
  for (const name of ['live', 'late', 'agreed']) write(name, [paint(name)])
  ;(await price('late'))?.allowed?.()
  const { runId } = await service.requests.request('a', { cwd, name: 'live' })

  // Has to return although the painter never answers, so the live run is cancelled rather than
  // waited out.
  await service.stop()
  expect(service.runs.view(cwd, runId)).toMatchObject({ status: 'cancelled' })
  // This run has an approved quote, so the refusal comes from the stop and not from a missing
  // approval.
  await expect(run('late')).rejects.toThrow(IMAGE_COPY.stopping)
  await expect(service.requests.request('a', { cwd, name: 'agreed' })).rejects.toThrow(IMAGE_COPY.stopping)
  core.db.close() // Nothing may use the database from here on.
})

test('a run goes on in the successor of its conversation', async () => {
  const { service, cwd, core, events, painter, write } = openImageService()
  let answer = (): void => {}
  // Holds the picture until `answer` is called, so the handover happens in the middle of the run.
  painter.hold = new Promise<void>((resolve) => {
    answer = resolve
  })
  write('ad', [paint('p')])
  const { runId } = await service.requests.request('old', { cwd, name: 'ad' })
  await vi.waitFor(() => expect(painter.calls).toBe(1))
  service.runs.live.handOver('old', 'new')
  core.db.exec(`INSERT INTO handoffs VALUES ('old', 'new', 'done', 0)`)
  // Drops what was sent to the old conversation, so the check below sees only events after the
  // handover.
  events.length = 0
  answer()
  await service.runs.waitFor(cwd, runId, 1000)
  // An event without a session key would add `false` to the set and fail the test as well.
  expect(new Set(events.map((event) => 'sessionKey' in event && event.sessionKey))).toEqual(new Set(['new']))
  // The picture was ordered under `old` but finished after the handover, so its price belongs to
  // `new`.
  expect(service.deps.spend.conversation('new')).toBe(0.1)
})
