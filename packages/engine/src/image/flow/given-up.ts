/** We stopped waiting for another PC. It may have begun the work and have to pay for it. */
export class GivenUp extends Error {}
