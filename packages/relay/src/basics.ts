// The small helpers of the cloud client. Importing them loads no socket, cipher or schema package.
export * from './bytes'
export * from './origin'
export * from './secret-file'
