import { cut, failureText } from '../../core'

const ERROR_MAX = 400

/** An error as it is logged and answered. */
export const errText = (error: unknown): string => cut(failureText(error), ERROR_MAX)
