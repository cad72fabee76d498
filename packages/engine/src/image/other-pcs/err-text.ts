import { cut, failureText } from '../../core'

const ERROR_MAX = 400

/** An error's text for the log and for the answer. */
export const errText = (error: unknown): string => cut(failureText(error), ERROR_MAX)
