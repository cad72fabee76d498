/*
 * Checks an agent's request for a new password field by field and rejects the whole input if one
 * part is wrong.
 */
import { fields } from '@pelmoria/contract'

interface NewPasswordInput {
  ref: string
  confirmRef?: string
  username: string
  name?: string
}

/**
 * Without spaces or line breaks, a username cannot add a line to the card.
 */
const USERNAME = /^[A-Za-z0-9@._+\-가-힣]{1,256}$/

const isRef = (ref: unknown): ref is string => typeof ref === 'string' && /^\d{1,6}$/.test(ref)

/** Returns the validated input; null if it is invalid. */
export const newPasswordInput = (input: unknown): NewPasswordInput | null => {
  const { ref, confirmRef, username, name } = fields(input)
  if (!isRef(ref) || typeof username !== 'string' || !USERNAME.test(username)) return null
  // The confirmation box must be a different one from the password box.
  if (confirmRef !== undefined && (!isRef(confirmRef) || confirmRef === ref)) return null
  if (name !== undefined && typeof name !== 'string') return null
  return { ref, confirmRef, username, name }
}
