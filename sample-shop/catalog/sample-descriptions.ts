/*
 * Supplies two HTML descriptions, one broad and one long. The first is a fixed text that mixes
 * ordinary markup with nested lists and tables, code in several languages, links of many kinds, a
 * script, a form and tags that are never closed; only the shop's host is filled in. The second is
 * put together from a few titles and sentences until it is large enough, and comes out the same on
 * every call.
 */
import { buildSettings } from '../../app/base/build-settings.ts';

/** Everything that editors have been seen to write, well or not. */
export const everySortOfDescription = `
<p>بردی با دوربین و <b>وای‌فای</b> برای پروژه‌های <em>تصویربرداری</em>؛ با کتابخانهٔ <code>esp_camera.h</code> در چند دقیقه راه می‌افتد. <u>کارت حافظه</u> جدا فروخته می‌شود و <s>لنز چشم‌ماهی</s> دیگر همراه آن نیست.</p>
<h2>پیش از خرید بدانید</h2>
<ul>
  <li>ولتاژ کاری ۵ ولت با جریان دست‌کم ۲ آمپر</li>
  <li>دو راه برای ریختن برنامه:
    <ol>
      <li>با مبدل USB به سریال
        <ul><li>FT232RL</li><li>CP2102</li></ul>
      </li>
      <li>با پایهٔ مخصوص ESP32-CAM-MB</li>
    </ol>
  </li>
  <li>The camera module can be replaced: any OV2640 with a 24-pin cable fits into the socket, also the long ones.</li>
</ul>
<blockquote><p>هنگام برنامه‌ریزی، پایهٔ <code>GPIO0</code> باید به زمین وصل باشد.</p><p>پس از آن برد را یک بار خاموش و روشن کنید.</p></blockquote>
<h3>سیم‌کشی</h3>
<table>
  <caption>اتصال به مبدل سریال</caption>
  <thead><tr><th>برد</th><th>مبدل</th><th>رنگ سیم</th></tr></thead>
  <tbody>
    <tr><td>5V</td><td>VCC</td><td>قرمز</td></tr>
    <tr><td>U0R</td><td>TX</td><td rowspan="2">زرد یا سبز</td></tr>
    <tr><td>U0T</td><td>RX</td></tr>
    <tr><td colspan="3">زمین همهٔ بخش‌ها به هم وصل می‌شود.</td></tr>
    <tr><td>GND</td><td>GND</td></tr>
  </tbody>
</table>
<table><tr><th>حالت</th><th>مصرف</th></tr>
<tr><td>پخش تصویر</td><td><table><tr><td>فلاش خاموش</td><td>180 mA</td></tr><tr><td>فلاش روشن</td><td>310 mA</td></tr></table></td></tr>
<tr><td><p>خواب عمیق</p><p>(Deep sleep)</p></td><td>6 mA</td></tr></table>
<figure><img src="/wp-content/uploads/camera.jpg" alt="camera"><figcaption>جای اتصال کابل دوربین، زیر گیرهٔ مشکی است.</figcaption></figure>
<h2>نمونه‌برنامه‌ها</h2>
<p>گرفتن یک عکس:</p>
<pre><code class="language-arduino">#include "esp_camera.h"

void loop() {
  camera_fb_t* photo = esp_camera_fb_get();   // یک عکس تازه
  if (photo == nullptr) return;
  Serial.printf("%u bytes, %dx%d pixels\\n", photo-&gt;len, photo-&gt;width, photo-&gt;height);
  esp_camera_fb_return(photo);
  delay(5000);
}
</code></pre>
<p>همان کار با MicroPython:</p>
<div class="brush: python"><pre>import camera

camera.init(0, format=camera.JPEG)
photo = camera.capture()   # bytes
with open("photo.jpg", "wb") as file:
    file.write(photo)</pre></div>
<p>دیدن تصویر زنده در یک صفحهٔ وب:</p>
<pre lang="html">&lt;img id="live" alt="Camera"&gt;
&lt;script&gt;
  const picture = document.querySelector("#live");
  setInterval(() =&gt; { picture.src = "/capture?" + Date.now(); }, 1000);
&lt;/script&gt;</pre>
<pre data-language="js">const answer = await fetch("http://192.168.4.1/status");
const { framesize, quality } = await answer.json();
console.log(\`\${framesize} at \${quality}\`);</pre>
<pre class="lang-sh"># ریختن نرم‌افزار آماده روی برد
esptool.py --port /dev/ttyUSB0 --baud 460800 write_flash 0x0 camera.bin</pre>
<pre class="language-yaml">esp32_camera:
  name: "Front door"
  resolution: 800x600   # کوچک‌تر یعنی روان‌تر
  jpeg_quality: 12</pre>
<pre class="language-verilog">assign frame_valid = vsync &amp; ~href;</pre>
<pre>A T + G M R
AT version:1.7.4.0</pre>
<hr>
<h3>پیوندها</h3>
<p>راهنمای کامل را در <a href="https://docs.reference.example/camera/guide.pdf">مستندات سازندهٔ دوربین OV2640</a> بخوانید یا <a href="/product-category/">دسته‌های فروشگاه</a> را ببینید. <a href="https://www.${buildSettings.storeHost}/"></a></p>
<p>این‌ها باز نمی‌شوند: <a href="http://old.reference.example/">سایت قدیمی</a>، <a href="#top">بالای صفحه</a>، <a href="javascript:alert(1)">یک برنامه</a>.</p>
<p><a href="https://docs.reference.example/a.jpg"><img src="/a.jpg"></a></p>
<script>document.write("This must never be seen")</script><style>p { color: red }</style>
<form><p>نظر شما</p><input name="comment"><button>ارسال</button></form>
<h3>آنچه درست نوشته نشده</h3>
<ul><li><b>این مورد بسته نشده<li>این یکی هم
</ul></div></span>
متنی که در هیچ بندی نیست &amp; با &laquo;نشانه&raquo;ها می‌آید
<p>و بندی که تا پایان <i>باز مانده است`;

/**
 * Used in turn, so the sixth chapter takes the first title again, though under the number 6.
 */
const chapters = ['برق و ولتاژ', 'سیم‌کشی', 'برنامه‌نویسی', 'نگه‌داری', 'پرسش‌های رایج'];
/**
 * One sentence is English among Persian ones, so each paragraph mixes both writing directions. The
 * order is turned by one sentence per chapter.
 */
const sentences = [
  'پیش از وصل کردن هر قطعه، منبع تغذیه را خاموش کنید و ولتاژ خروجی آن را با مولتی‌متر بسنجید.',
  'پایه‌های این برد تنها ۳٫۳ ولت را تحمل می‌کنند؛ برای سیگنال‌های ۵ ولت از مبدل سطح استفاده کنید.',
  'اگر برنامه روی برد ریخته نمی‌شود، دکمهٔ BOOTSEL را نگه دارید و کابل USB را دوباره وصل کنید.',
  'سیم‌های بلند مثل آنتن کار می‌کنند؛ هرچه کوتاه‌تر باشند، نویز کمتری به ورودی آنالوگ می‌رسد.',
  'The second core runs on its own: give it work with multicore_launch_core1() and let both talk through the FIFO.',
];

/** A whole manual, as a maker's guide of 200 KB that an editor pasted in. */
export function longDescription(): string {
  const parts: string[] = [];
  // Counts UTF-8 bytes, not characters. Persian letters take two bytes each, so a count by length
  // would let the text grow far beyond the intended size.
  let bytes = 0;
  // The size alone ends the loop, which works because every part adds bytes. The result reaches
  // 200,000 bytes and goes over by less than one chapter.
  for (let chapter = 0; bytes < 200_000; chapter++) {
    // Starts with the sentence at the chapter's place and wraps around: chapter 1 takes sentences
    // 1, 2, 3, 4, 0. After five chapters the paragraphs repeat.
    const text = sentences.map((_, place) => sentences[(place + chapter) % sentences.length]).join(' ');
    // For chapter 7 the heading says 8, the title is the one at place 2, and the list item repeats
    // sentence 2, which also opens the paragraph.
    const part = `<h2>${chapter + 1}. ${chapters[chapter % chapters.length]}</h2>\n<p>${text}</p>\n<ul><li>${sentences[chapter % sentences.length]}</li></ul>\n`;
    parts.push(part);
    // Measured for each part, since titles, list items and chapter numbers differ in length.
    bytes += Buffer.byteLength(part);
  }
  // Joined without a separator, so the size is exactly the one counted.
  return parts.join('');
}
