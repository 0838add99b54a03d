// fetch_media.js: fetches a file as the page itself would, with the user's cookies.
const PARAMS = {
  url: '',
  page: '',
  max_bytes: 83886080,
};

const siteOf = (host) => host.split('.').slice(-2).join('.');
if (siteOf(location.hostname) !== siteOf(new URL(PARAMS.page).hostname)) {
  return { status: 'navigating', target_url: PARAMS.page };
}

return answer(async () => {
  // Most file servers send nothing to a page that shows cookies of another host.
  const response = await fetch(PARAMS.url, { credentials: 'include' }).catch(() =>
    fetch(PARAMS.url, { credentials: 'omit' }),
  );
  if (!response.ok) throw new Error(`HTTP ${response.status}`);
  const isTooLarge = (size) => {
    if (size > PARAMS.max_bytes) throw new Error('File too large');
  };
  isTooLarge(Number(response.headers.get('content-length')));
  const file = await response.blob();
  isTooLarge(file.size);
  const address = await new Promise((done, fail) => {
    const reader = new FileReader();
    reader.onload = () => done(reader.result);
    reader.onerror = () => fail(reader.error);
    reader.readAsDataURL(file);
  });
  return {
    contentType: response.headers.get('content-type') ?? '',
    base64: address.slice(address.indexOf(',') + 1),
    size: file.size,
  };
});
