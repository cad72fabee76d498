import { failureText } from '../../core'
import { PaidFailure } from '../flow/paid-failure'

/** Runs work that is already paid for. Its failure carries the price. */
export const paidWork = async <T>(costUsd: number, work: () => Promise<T>): Promise<T> => {
  try {
    return await work()
  } catch (error) {
    throw new PaidFailure(failureText(error), costUsd)
  }
}
