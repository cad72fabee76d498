// Small helpers of the cloud client. They import no socket, cipher or schema package.
export * from './bytes'
export * from './origin'
export * from './secret-file'
