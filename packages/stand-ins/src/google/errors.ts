/*
 * Builds error replies in the shape that Google's APIs use and throws them as refusals; code 404,
 * for example, gets the status NOT_FOUND.
 */
import { STATUS_CODES } from 'node:http'
import { Refusal } from '../cloud/http'

export const errorBody = (code: number, message = STATUS_CODES[code] ?? '') => ({
  error: { code, message, status: STATUS_CODES[code]?.toUpperCase().replaceAll(' ', '_') },
})

/**
 * The return type `never` lets callers put this after `??` and keep a non-null result.
 */
export const refuse = (code: number, message: string): never => {
  throw new Refusal(code, errorBody(code, message))
}

export const notFound = (): never => refuse(404, 'Requested entity was not found.')
