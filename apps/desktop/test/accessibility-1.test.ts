/*
 * Runs part 1 of 4 of the shared accessibility checks.
 */
import { checkScreens } from './support/accessibility'

checkScreens(1, 4)
