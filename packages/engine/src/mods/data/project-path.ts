import { hasSecretName } from '../../approvals'
import { PROJECT_FILE_COPY } from '../texts'

const MAX_PATH = 200
const MAX_SEGMENTS = 8
const SEGMENT = /^[\w가-힣-](?:[\w가-힣. -]{0,98}[\w가-힣-])?$/
const HIDDEN_ROOTS = ['.github', '.pelmoria']

/**
 * Accepts a path that stays inside the project, away from files that may hold secrets and from hidden folders other
 * than ".github" and ".pelmoria".
 */
export const checkProjectPath = (path: unknown): { path: string } | { reason: string } => {
  if (typeof path !== 'string' || path.length > MAX_PATH) return { reason: PROJECT_FILE_COPY.badPath }
  const steps = path.split('/')
  const inHiddenRoot = steps.length > 1 && HIDDEN_ROOTS.some((root) => root === steps[0])
  if (steps.length > MAX_SEGMENTS || !steps.slice(inHiddenRoot ? 1 : 0).every((step) => SEGMENT.test(step)))
    return { reason: PROJECT_FILE_COPY.badPath }
  return steps.some(hasSecretName) ? { reason: PROJECT_FILE_COPY.secretName } : { path }
}
