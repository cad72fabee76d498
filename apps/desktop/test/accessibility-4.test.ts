/*
 * Runs part 4 of 4 of the shared accessibility checks.
 */
import { checkScreens } from './support/accessibility'

checkScreens(4, 4)
