// Tests choose their home folder by HOME. Windows knows it by another name: there they would work on the user's own
// projects and settings.
if (process.platform === 'win32') {
  process.env = new Proxy(process.env, {
    set(environment, name, value) {
      if (name === 'HOME') environment.USERPROFILE = value;
      return Reflect.set(environment, name, value);
    },
  });
}
