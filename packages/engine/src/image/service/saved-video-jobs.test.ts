import { expect, test, vi } from 'vitest'
import { openImageService } from '../../../testing/image-service'
import { readJob, saveJob, type VideoJob } from '../jobs/video-job'

const HOUR = 60 * 60_000

test('a clip that cannot be fetched is waited for until its model has deleted it', async () => {
  const { service, cwd, clock, logged } = openImageService() // without the model that makes it
  const { jobs } = service.deps
  const save = (key: string, hours: number) => {
    const job: VideoJob = {
      ...{ v: 1, key: key.repeat(40), model: 'kling/kling-v3', job: '{}', graph: 'film', nodeId: key },
      ...{
        runId: 'r',
        sessionKey: 'a',
        by: 'person',
        estimateUsd: 1,
        submittedAt: clock.now() - hours * HOUR,
      },
    }
    saveJob(cwd, job, jobs)
    return () => readJob(cwd, job.key)
  }
  const [fresh, old] = [save('a', 23), save('b', 25)]
  expect(service.resumePending()).toBe(2)
  await vi.waitFor(() => expect(old()).toBeNull())
  expect(fresh()).not.toBeNull()
  expect(service.resumePending()).toBe(1)
  expect(logged.filter(([kind]) => kind === 'note')).toHaveLength(2)
})
