import { startImageProviders } from '../../image-providers'
import type { DemoPart } from '../demo-part'

/** The services that make pictures, clips and sounds. They take any key, but Kling only its `KLING_KEY`. */
export const imageProviders: DemoPart = {
  start: async () => (await startImageProviders({ record: false })).env,
}
