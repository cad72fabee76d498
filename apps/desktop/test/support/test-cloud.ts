import { type CloudSettings, type StandInCloud, startCloud } from '@pelmoria/stand-ins/cloud'
import { onTestFinished, vi } from 'vitest'

/** A stand-in cloud that ends with the test. */
export const testCloud = async (settings?: Partial<CloudSettings>): Promise<StandInCloud> => {
  const cloud = await startCloud(settings)
  onTestFinished(() => cloud.close())
  return cloud
}

/** Delays the response to the next request for a path. The cloud has already carried out the request by then. */
export const holdAnswer = ({ traffic }: StandInCloud, pathEnd: string) => {
  const before = traffic.received(pathEnd).length
  let release = () => {}
  traffic.next(pathEnd, {
    delay: new Promise<void>((resolve) => {
      release = resolve
    }),
  })
  const requestArrived = () =>
    vi.waitUntil(() => traffic.received(pathEnd).length > before, { interval: 5, timeout: 10_000 })
  return { requestArrived, release }
}
