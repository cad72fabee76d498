/*
 * Runs part 3 of 4 of the shared accessibility checks.
 */
import { checkScreens } from './support/accessibility'

checkScreens(3, 4)
