// The workers are compiled without the bundler's own types; this is the part of them that they use.
declare module '*?url' {
  const address: string
  export default address
}
