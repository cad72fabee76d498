/** Shown by the page bridge and sent with every remote call. Raised when pages and engine stop understanding each other. */
export const CONTRACT_VERSION = 9
