/*
 * Checks what survives when the application ends in the middle of its work: saved clip jobs,
 * pictures already paid for, and graphs that go on. A restart is played by opening a second
 * service with `after`, which takes over from a first one that was never stopped. Jobs are written
 * straight to disk with `saveJob`, so no clip has to be ordered.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, test, vi } from 'vitest'
import { openImageService, paint } from '../../../testing/image-service'
import { PIXEL } from '../../../testing/pixel'
import { type ClipJob, readJob, saveJob } from '../jobs/clip-job'

const HOUR = 60 * 60_000

test('a clip that nobody can ask for is kept for a week, and then has cost its price', async () => {
  const killed = openImageService()
  const { cwd, clock: then } = killed
  // Saves a job submitted that many hours ago. The returned function reads it from disk again and
  // gives null once it is gone.
  const save = (key: string, hours: number) => {
    const job: ClipJob = {
      ...{ v: 1, key: key.repeat(40), model: 'kling/kling-v3', job: '{}', graph: 'film', nodeId: key },
      ...{
        runId: 'r',
        sessionKey: 'a',
        by: 'person',
        estimateUsd: 1,
        submittedAt: then.now() - hours * HOUR,
      },
    }
    saveJob(cwd, job, killed.service.deps.jobs)
    return () => readJob(cwd, job.key)
  }
  // 167 and 169 hours, one hour to either side of the week's 168.
  const [fresh, old] = [save('a', 7 * 24 - 1), save('b', 7 * 24 + 1)]
  // This start lacks the model that makes the clip.
  const { service, clock, logged } = openImageService({ videoPollMs: 1, after: killed })
  // The count still includes the old job, which disappears only afterwards. The second call
  // therefore finds one.
  expect(service.resumePending()).toBe(2)
  await vi.waitFor(() => expect(old()).toBeNull())
  expect(fresh()).not.toBeNull()
  expect(service.resumePending()).toBe(1)
  // Both jobs belong to the graph `film`, and `resumeGraphs` notifies once per graph, not once per
  // job.
  expect(logged.filter(([kind]) => kind === 'note')).toHaveLength(2)
  const { spend } = service.deps
  // Takes the fresh job from 167 to 169 hours, past the week as well.
  clock.sleep(2 * HOUR)
  await vi.waitFor(() => expect(fresh()).toBeNull())
  // Each job is booked at its estimate of $1, so two make $2.
  expect([spend.today(), spend.todayWith([])]).toEqual([2, 2])
})

test('what a run had paid for when the application was killed is listed', async () => {
  const killed = openImageService()
  const { service, cwd, painter, write } = killed
  // Never settles, so the second picture keeps the run unfinished while the next service opens.
  const endless = new Promise(() => {})
  // Only the first picture is ever ready.
  Object.defineProperty(painter, 'hold', { get: () => (painter.calls === 1 ? Promise.resolve() : endless) })
  write('ad', [paint('a'), paint('b')])
  const { runId: id } = await service.requests.request('a', { cwd, name: 'ad' })
  const made = () =>
    Object.entries(service.runs.view(cwd, id)?.nodes ?? {}).filter(([, { state }]) => state === 'done')
  await vi.waitFor(() => expect(made()).toHaveLength(1))

  const next = openImageService({ after: killed }).service
  const nodes = Object.fromEntries(made())
  // `appendPaidResults` had written a line with the status `cancelled` and the cost of the paid
  // steps alone, here one picture at $0.10.
  expect(next.runs.list(cwd)).toMatchObject([{ id, status: 'cancelled', costUsd: 0.1, nodes }])
})

test('a graph that goes on after a restart adds to its document only what is missing there', async () => {
  const { service, cwd, clock, logged } = openImageService()
  const { jobs } = service.deps
  const inFolder = (...names: string[]) => path.join(cwd, ...names)
  // Writes the graph with one output node per name. All of them take the same photo and add to the
  // same document.
  const write = (...outputs: string[]) => {
    const nodes = [
      { id: 'photo', kind: 'input', params: { path: 'photo.png' } },
      ...outputs.map((id) => ({ id, kind: 'output', params: { name: id, doc: 'film' } })),
    ]
    const edges = outputs.map((to) => ({ from: 'photo', to, port: 'image' }))
    writeFileSync(inFolder('.pelmoria/image/film.json'), JSON.stringify({ nodes, edges }))
  }
  const ended = () => logged.filter(([kind]) => kind === 'image.run.ended')
  // Picks the picture lines only, so headings do not matter.
  const pictures = () => readFileSync(inFolder('.pelmoria/docs/film.md'), 'utf8').match(/^!.*$/gm)
  mkdirSync(inFolder('.pelmoria/image'), { recursive: true })
  writeFileSync(inFolder('photo.png'), Buffer.from(PIXEL.data, 'base64'))

  write('first')
  await service.requests.request('a', { cwd, name: 'film' })
  await vi.waitFor(() => expect(ended()).toHaveLength(1))
  write('first', 'second')
  // This job is what makes `resumePending` take up `film` again. Its node `clip` is not in the
  // graph, which only has to run its outputs.
  saveJob(
    cwd,
    {
      ...{ v: 1, key: 'c'.repeat(40), model: 'kling/kling-v3', job: '{}', graph: 'film', nodeId: 'clip' },
      ...{ runId: 'r', sessionKey: 'a', by: 'person', estimateUsd: 1, submittedAt: clock.now() },
    },
    jobs,
  )
  service.resumePending()
  await vi.waitFor(() => expect(ended()).toHaveLength(2))
  // `first.png` stands here once although the graph ran twice.
  expect(pictures()).toEqual([
    '![first.png](../image/outputs/film/first.png)',
    '![second.png](../image/outputs/film/second.png)',
  ])
})
