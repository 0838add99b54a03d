/*
 * Cuts each listed font down to printable ASCII and the characters in rows 0xB0 to 0xD7 of GB
 * 2312, then prints its size before and after, and how many of those characters it really has.
 */
import subsetFont from 'subset-font';
import { readFileSync, readdirSync,writeFileSync } from 'node:fs';
import fontkit from '@pdf-lib/fontkit';
const gb=new TextDecoder('gb18030');
const l1:string[]=[];
// Row 0xD7 ends at 0xF9: its last five cells decode to private-use characters, which the range
// test drops, so 40 × 94 − 5 = 3755 remain.
for(let r=0xb0;r<=0xd7;r++)for(let c=0xa1;c<=0xfe;c++){ const ch=gb.decode(new Uint8Array([r,c])); if(ch.length===1 && ch>='\u4e00'&&ch<='\u9fff') l1.push(ch);}
const d='/tmp/c12/fonts/';
const latin=Array.from({length:95},(_,i)=>String.fromCharCode(32+i)).join('');
for (const f of ['fontsource-huninn-5.3.0/files/huninn-chinese-traditional-400-normal.woff2','fontsource-long-cang-5.3.0/files/long-cang-chinese-simplified-400-normal.woff2','fontsource-zcool-qingke-huangyou-5.3.0/files/zcool-qingke-huangyou-chinese-simplified-400-normal.woff2','fontsource-zhi-mang-xing-5.3.0/files/zhi-mang-xing-chinese-simplified-400-normal.woff2','fontsource-liu-jian-mao-cao-5.3.0/files/liu-jian-mao-cao-chinese-simplified-400-normal.woff2','expo-google-fonts-ma-shan-zheng-0.4.3/400Regular/MaShanZheng_400Regular.ttf']){
  const b=readFileSync(d+f); 
  const o=await subsetFont(b, latin+l1.join(''),{targetFormat:'woff2'});
  // Serves only the glyph lookup; the size printed is that of the woff2.
  const t=await subsetFont(b, latin+l1.join(''),{targetFormat:'sfnt'});
  const font=(fontkit as any).create(t);
  const has=(c:string)=>font.hasGlyphForCodePoint(c.codePointAt(0)!);
  console.log(f.split('/').pop(),b.length,o.length,'latin',[...latin].filter(has).length,'l1 missing',l1.filter(c=>!has(c)).length, l1.filter(c=>!has(c)).slice(0,20).join(''));
}
