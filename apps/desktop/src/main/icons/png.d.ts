/** Pictures are built into the program as their bytes. */
declare module '*.png' {
  const bytes: Uint8Array
  export default bytes
}
