import { errorText } from '../../core'
import { PaidFailure } from '../flow/paid-failure'

/** Whatever fails in here was paid for all the same. */
export const paidWork = async <T>(costUsd: number, work: () => Promise<T>): Promise<T> => {
  try {
    return await work()
  } catch (error) {
    throw new PaidFailure(errorText(error), costUsd)
  }
}
