import { startDoubles } from '.';

// Runs the stand-ins for trying things by hand, until it is interrupted.
const doubles = await startDoubles();
const { hosted, gateway } = doubles;
console.log('Start the program with:\n');
for (const [name, value] of Object.entries(doubles.env)) console.log(`export ${name}=${value}`);
console.log(`\nSign in as ${hosted.user.email} with the password "${hosted.user.password}".`);
console.log('\nEach stand-in answers GET /__double/requests and takes scripted answers, for example:');
const script = { match: { path: '/v1/chat/completions' }, answer: { status: 503 } };
console.log(`curl ${gateway.url}/__double/answer -d '${JSON.stringify(script)}'`);
const table = { name: 'home_banners', rows: [{ id: 'b1', title: 'Hello', sort_order: 1 }] };
console.log(`curl ${hosted.url}/__double/table -d '${JSON.stringify(table)}'\n`);
for (const service of Object.values(doubles)) {
  if (typeof service === 'object' && 'url' in service) console.log(`${service.name}: ${service.url}`);
}

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, async () => {
    await doubles.stop().catch((error) => console.log(`\n${error.message}`));
    process.exit();
  });
}
