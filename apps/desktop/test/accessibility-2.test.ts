/*
 * Runs part 2 of 4 of the shared accessibility checks.
 */
import { checkScreens } from './support/accessibility'

checkScreens(2, 4)
