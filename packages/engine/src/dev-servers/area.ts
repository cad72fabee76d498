import type { Area } from '../area'
import { devServerMethods } from './methods'

/** The development servers that run on this PC. */
export const devServersArea = () => ({ methods: [devServerMethods()] }) satisfies Area
