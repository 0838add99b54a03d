/** A text that ships with the program, taken in whole when it is built. */
declare module '*.md' {
  const text: string;
  export default text;
}
