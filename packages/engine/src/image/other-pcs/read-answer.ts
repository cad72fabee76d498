/*
 * Turns a decrypted record into an answer, either a failure with its error text or a success with
 * decoded media. The answer is rebuilt from checked fields, so unknown ones are dropped.
 */
import { finite, isRecord } from '@pelmoria/contract'
import type { MediaBytes } from '../flow/media-bytes'
import { MEDIA_MAX } from './read-request'
import { wireImage } from './wire-image'
import type { PcJobAnswer } from './wire-records'

/** The answer to this job. Undefined if any part of it is invalid. */
export const readAnswer = (value: unknown, job: string): PcJobAnswer<MediaBytes> | undefined => {
  if (!isRecord(value) || value.v !== 1 || value.job !== job) return undefined
  const { ok, error, partial } = value
  const costUsd = finite(value.costUsd)
  if (costUsd !== undefined && costUsd < 0) return undefined
  // A failure may lack a cost; a success may not.
  if (ok === false) return typeof error === 'string' ? { v: 1, job, ok, error, costUsd } : undefined
  if (ok !== true || costUsd === undefined) return undefined
  if (!Array.isArray(value.images) || value.images.length > MEDIA_MAX) return undefined
  const images = value.images.flatMap((image) => wireImage(image) ?? [])
  // `flatMap` dropped unreadable pictures, so a shorter list means that one was bad.
  if (images.length < value.images.length) return undefined
  return { v: 1, job, ok, images, costUsd, ...(typeof partial === 'string' && { partial }) }
}
