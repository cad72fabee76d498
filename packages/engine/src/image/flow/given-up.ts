/** No answer of another PC is waited for any more. It may have begun the work, and have to pay for it. */
export class GivenUp extends Error {}
