/**
 * Holds a table of short example programs with the wiring each one expects, looked up by the name
 * in an article's code field. Most entries go through arduino(), which sets the language and
 * tidies the text; four analog ones come from a shared template in printAnalog, and the two Python
 * programs at the end are written out as plain objects. The wiring lists and helpers must stand
 * above the table, because its entries are built while the module loads. A name that is not in the
 * table gives undefined, and productFiles then offers no ZIP file for the product.
 */
export interface SampleProgram {
  /** Language class of the code block. */
  readonly language: string;
  /**
   * Plain source text, not HTML: it holds bare "<" and "&" characters, as in an include line or a
   * pointer to Wire, so whoever puts it into a page has to escape it. Inside these template
   * strings a doubled backslash stands for a single one in the finished program. The line breaks
   * and indentation are part of the program, above all in the Python entries, where a changed
   * indent changes the meaning.
   */
  readonly code: string;
  /** Which pin of the part goes to which pin of the board. */
  readonly wiring: readonly (readonly [part: string, board: string])[];
  /**
   * Says what the wiring pairs can't, such as a 10 kΩ resistor between DATA and VCC, a separate
   * supply for a motor or another library for a different board. It is written in Persian only.
   * The field is absent when there is nothing to add, so test for its presence before showing it.
   */
  readonly hint?: string;
}

/**
 * Wiring shared by the five programs that talk over I2C: the address search, both text displays,
 * the clock and the motion sensor. Their code never names A4 and A5, because the Wire library uses
 * the board's own bus pins, and on an Uno or Nano these are the ones. For a board with other bus
 * pins this list would be wrong although the programs look unchanged. Supply here is 3.3 V, unlike
 * the two lists below. "as const" keeps each row a pair; without it the rows would be arrays of
 * any length and would not fit the wiring type.
 */
const i2c = [
  ['VCC', '3.3V'],
  ['GND', 'GND'],
  ['SCL', 'A5'],
  ['SDA', 'A4'],
] as const;
/**
 * For parts with a single output that is either high or low. The D2 here and the number 2 in the
 * code of the digital program mean the same pin, and nothing checks that they agree, so change
 * both together. The same holds for every program below that brings its own wiring: the numbers in
 * its code and the pins in its list have to be kept in step by hand.
 */
const digitalPin = [
  ['VCC', '5V'],
  ['GND', 'GND'],
  ['OUT', 'D2'],
] as const;
/**
 * Passed along by printAnalog to each program it makes, whose code reads A0, so the last row has
 * to name that pin. The 5 V supply matters too: the voltage formula takes the highest reading,
 * 1023, as 5.0 V. A part fed from 3.3 V on the same board would need no other formula, but it
 * could not reach the top of the scale.
 */
const analogPin = [
  ['VCC', '5V'],
  ['GND', 'GND'],
  ['AO', 'A0'],
] as const;

/**
 * Makes an entry for an Arduino program. Wiring may be left out, as for blink, and is then an
 * empty list; a program with a hint but no wiring has to pass the empty list itself, as wifi does,
 * because the hint comes third. The list is stored as given and not copied, so entries that use
 * the same constant share one array, and a change to it would show in all of them.
 */
function arduino(code: string, wiring: SampleProgram['wiring'] = [], hint?: string): SampleProgram {
  // Trimming takes blank space from both ends only and leaves the indentation inside alone. A
  // missing or empty hint spreads nothing, so the entry has no hint key at all instead of one that
  // holds undefined.
  return { language: 'language-arduino', code: code.trim(), wiring, ...(hint && { hint }) };
}

/**
 * Fills one sketch with a remark, a formula and a unit. The formula is C++ text that runs on the
 * board, not here, so it must be a valid expression that uses raw, the reading from 0 to 1023. Its
 * decimal points matter: with whole numbers the division would drop the fraction, and raw * 100
 * can exceed a 16-bit int. A reading of 512 gives about 2.5 V in the analog program and 0 A in the
 * current one. For soil, 620 gives 0 %, 465 gives 50 % and 310 gives 100 %.
 */
const printAnalog = (comment: string, formula: string, unit: string) =>
  arduino(
    `void setup() {
  Serial.begin(9600);
}

void loop() {
  int raw = analogRead(A0);          // ${comment}
  float value = ${formula};
  Serial.print(value);
  Serial.println(" ${unit}");
  delay(500);
}`,
    analogPin,
  );

/** Short programs that bring a part to life, by the name that an article gives. */
export const programs: Readonly<Record<string, SampleProgram>> = {
  blink: arduino(`void setup() {
  pinMode(LED_BUILTIN, OUTPUT);
}

void loop() {
  digitalWrite(LED_BUILTIN, HIGH);
  delay(500);
  digitalWrite(LED_BUILTIN, LOW);
  delay(500);
}`),
  wifi: arduino(
    `#include <WiFi.h>

const char* ssid = "home";
const char* password = "12345678";

void setup() {
  Serial.begin(115200);
  WiFi.begin(ssid, password);
  while (WiFi.status() != WL_CONNECTED) {
    delay(300);
    Serial.print(".");
  }
  Serial.println(WiFi.localIP());
}

void loop() {}`,
    [],
    'برای ESP8266 به جای WiFi.h کتابخانهٔ ESP8266WiFi.h را بیاورید.',
  ),
  dht: arduino(
    `#include <DHT.h>

DHT sensor(2, DHT22);   // برای DHT11 نوع را عوض کنید

void setup() {
  Serial.begin(9600);
  sensor.begin();
}

void loop() {
  Serial.print(sensor.readTemperature());
  Serial.print(" C  ");
  Serial.print(sensor.readHumidity());
  Serial.println(" %");
  delay(2000);
}`,
    [
      ['VCC', '5V'],
      ['DATA', 'D2'],
      ['GND', 'GND'],
    ],
    'میان پایهٔ DATA و VCC یک مقاومت ۱۰ کیلواهم بگذارید.',
  ),
  ds18b20: arduino(
    `#include <OneWire.h>
#include <DallasTemperature.h>

OneWire wire(2);
DallasTemperature sensors(&wire);

void setup() {
  Serial.begin(9600);
  sensors.begin();
}

void loop() {
  sensors.requestTemperatures();
  Serial.println(sensors.getTempCByIndex(0));
  delay(1000);
}`,
    [
      ['VDD (قرمز)', '5V'],
      ['DATA (زرد)', 'D2'],
      ['GND (مشکی)', 'GND'],
    ],
    'میان پایهٔ DATA و VDD یک مقاومت ۴٫۷ کیلواهم لازم است.',
  ),
  i2c: arduino(
    `#include <Wire.h>

void setup() {
  Wire.begin();
  Serial.begin(9600);
  for (byte address = 1; address < 127; address++) {
    Wire.beginTransmission(address);
    if (Wire.endTransmission() == 0) {
      Serial.print("found: 0x");
      Serial.println(address, HEX);
    }
  }
}

void loop() {}`,
    i2c,
    'این برنامه نشانی ماژول را روی گذرگاه پیدا می‌کند؛ پیش از هر کتابخانه‌ای آن را اجرا کنید.',
  ),
  analog: printAnalog('0 to 1023', 'raw * 5.0 / 1023', 'V'),
  gas: printAnalog('more gas, higher value', 'raw * 100.0 / 1023', '%'),
  soil: printAnalog('dry soil reads high', 'map(raw, 620, 310, 0, 100)', '%'),
  current: printAnalog('512 is zero current', '(raw - 512) * 5.0 / 1023 / 0.185', 'A'),
  digital: arduino(
    `const int sensor = 2;

void setup() {
  pinMode(sensor, INPUT);
  pinMode(LED_BUILTIN, OUTPUT);
}

void loop() {
  digitalWrite(LED_BUILTIN, digitalRead(sensor));
}`,
    digitalPin,
  ),
  ultrasonic: arduino(
    `const int trig = 9;
const int echo = 10;

void setup() {
  Serial.begin(9600);
  pinMode(trig, OUTPUT);
  pinMode(echo, INPUT);
}

void loop() {
  digitalWrite(trig, HIGH);
  delayMicroseconds(10);
  digitalWrite(trig, LOW);
  long time = pulseIn(echo, HIGH, 30000);
  Serial.print(time / 58);
  Serial.println(" cm");
  delay(100);
}`,
    [
      ['VCC', '5V'],
      ['TRIG', 'D9'],
      ['ECHO', 'D10'],
      ['GND', 'GND'],
    ],
  ),
  relay: arduino(
    `const int relay = 7;

void setup() {
  pinMode(relay, OUTPUT);
  digitalWrite(relay, HIGH);   // رله با سطح پایین وصل می‌شود
}

void loop() {
  digitalWrite(relay, LOW);
  delay(3000);
  digitalWrite(relay, HIGH);
  delay(3000);
}`,
    [
      ['VCC', '5V'],
      ['GND', 'GND'],
      ['IN', 'D7'],
    ],
  ),
  motor: arduino(
    `const int speedPin = 5;
const int forward = 8;
const int backward = 9;

void setup() {
  pinMode(speedPin, OUTPUT);
  pinMode(forward, OUTPUT);
  pinMode(backward, OUTPUT);
}

void loop() {
  digitalWrite(forward, HIGH);
  digitalWrite(backward, LOW);
  for (int speed = 0; speed <= 255; speed += 5) {
    analogWrite(speedPin, speed);
    delay(40);
  }
}`,
    [
      ['ENA', 'D5'],
      ['IN1', 'D8'],
      ['IN2', 'D9'],
      ['GND', 'GND'],
    ],
    'تغذیهٔ موتور را جدا بدهید و زمین‌ها را به هم وصل کنید.',
  ),
  stepper: arduino(
    `const int step = 3;
const int direction = 4;

void setup() {
  pinMode(step, OUTPUT);
  pinMode(direction, OUTPUT);
}

void loop() {
  digitalWrite(direction, HIGH);
  for (int i = 0; i < 200; i++) {   // یک دور کامل
    digitalWrite(step, HIGH);
    delayMicroseconds(800);
    digitalWrite(step, LOW);
    delayMicroseconds(800);
  }
  delay(1000);
}`,
    [
      ['STEP', 'D3'],
      ['DIR', 'D4'],
      ['VDD', '5V'],
      ['GND', 'GND'],
    ],
    'پیش از روشن کردن، جریان درایور را با پتانسیومتر کوچک آن تنظیم کنید.',
  ),
  stepper5: arduino(
    `#include <Stepper.h>

Stepper motor(2048, 8, 10, 9, 11);

void setup() {
  motor.setSpeed(12);
}

void loop() {
  motor.step(2048);
  delay(500);
  motor.step(-2048);
  delay(500);
}`,
    [
      ['IN1', 'D8'],
      ['IN2', 'D9'],
      ['IN3', 'D10'],
      ['IN4', 'D11'],
    ],
  ),
  servo: arduino(
    `#include <Servo.h>

Servo arm;

void setup() {
  arm.attach(9);
}

void loop() {
  for (int angle = 0; angle <= 180; angle += 2) {
    arm.write(angle);
    delay(15);
  }
}`,
    [
      ['قهوه‌ای', 'GND'],
      ['قرمز', '5V'],
      ['نارنجی', 'D9'],
    ],
  ),
  lcd: arduino(
    `#include <LiquidCrystal_I2C.h>

LiquidCrystal_I2C lcd(0x27, 16, 2);

void setup() {
  lcd.init();
  lcd.backlight();
  lcd.print("Hello!");
}

void loop() {}`,
    i2c,
    'اگر نوشته دیده نشد، پتانسیومتر پشت نمایشگر را بچرخانید.',
  ),
  oled: arduino(
    `#include <Adafruit_SSD1306.h>

Adafruit_SSD1306 screen(128, 64, &Wire, -1);

void setup() {
  screen.begin(SSD1306_SWITCHCAPVCC, 0x3C);
  screen.clearDisplay();
  screen.setTextSize(2);
  screen.setTextColor(WHITE);
  screen.println("Hello!");
  screen.display();
}

void loop() {}`,
    i2c,
  ),
  tft: arduino(`#include <TFT_eSPI.h>

TFT_eSPI tft;

void setup() {
  tft.init();
  tft.fillScreen(TFT_NAVY);
  tft.drawString("Hello!", 20, 20, 4);
}

void loop() {}`),
  segment: arduino(
    `#include <TM1637Display.h>

TM1637Display display(2, 3);

void setup() {
  display.setBrightness(5);
}

void loop() {
  display.showNumberDec(millis() / 1000);
  delay(200);
}`,
    [
      ['CLK', 'D2'],
      ['DIO', 'D3'],
      ['VCC', '5V'],
      ['GND', 'GND'],
    ],
  ),
  matrix: arduino(
    `#include <LedControl.h>

LedControl matrix(11, 13, 10, 1);

void setup() {
  matrix.shutdown(0, false);
  matrix.setIntensity(0, 4);
  for (int i = 0; i < 8; i++) matrix.setLed(0, i, i, true);
}

void loop() {}`,
    [
      ['DIN', 'D11'],
      ['CLK', 'D13'],
      ['CS', 'D10'],
      ['VCC', '5V'],
      ['GND', 'GND'],
    ],
  ),
  neopixel: arduino(
    `#include <Adafruit_NeoPixel.h>

Adafruit_NeoPixel strip(12, 6, NEO_GRB + NEO_KHZ800);

void setup() {
  strip.begin();
  for (int i = 0; i < 12; i++) strip.setPixelColor(i, strip.ColorHSV(i * 5461));
  strip.show();
}

void loop() {}`,
    [
      ['DI', 'D6'],
      ['5V', '5V'],
      ['GND', 'GND'],
    ],
  ),
  rfid: arduino(
    `#include <SPI.h>
#include <MFRC522.h>

MFRC522 reader(10, 9);

void setup() {
  Serial.begin(9600);
  SPI.begin();
  reader.PCD_Init();
}

void loop() {
  if (!reader.PICC_IsNewCardPresent() || !reader.PICC_ReadCardSerial()) return;
  for (byte i = 0; i < reader.uid.size; i++) Serial.print(reader.uid.uidByte[i], HEX);
  Serial.println();
  reader.PICC_HaltA();
}`,
    [
      ['SDA', 'D10'],
      ['SCK', 'D13'],
      ['MOSI', 'D11'],
      ['MISO', 'D12'],
      ['RST', 'D9'],
      ['3.3V', '3.3V'],
    ],
  ),
  nrf: arduino(
    `#include <RF24.h>

RF24 radio(9, 10);
const byte address[6] = "00001";

void setup() {
  radio.begin();
  radio.openWritingPipe(address);
  radio.stopListening();
}

void loop() {
  const char text[] = "salam";
  radio.write(&text, sizeof(text));
  delay(1000);
}`,
    [
      ['CE', 'D9'],
      ['CSN', 'D10'],
      ['SCK', 'D13'],
      ['MOSI', 'D11'],
      ['MISO', 'D12'],
      ['VCC', '3.3V'],
    ],
    'یک خازن ۱۰ میکروفاراد نزدیک پایهٔ تغذیه، بسیاری از قطع و وصل‌ها را برطرف می‌کند.',
  ),
  gsm: arduino(
    `#include <SoftwareSerial.h>

SoftwareSerial gsm(7, 8);

void setup() {
  gsm.begin(9600);
  delay(5000);
  gsm.println("AT+CMGF=1");
  delay(500);
  gsm.println("AT+CMGS=\\"+989120000000\\"");
  delay(500);
  gsm.print("Door opened");
  gsm.write(26);
}

void loop() {}`,
    [
      ['TXD', 'D7'],
      ['RXD', 'D8'],
      ['GND', 'GND'],
    ],
    'ماژول هنگام ارسال تا ۲ آمپر جریان می‌کشد؛ از پایهٔ ۵ ولت برد تغذیه نکنید.',
  ),
  gps: arduino(
    `#include <TinyGPS++.h>
#include <SoftwareSerial.h>

SoftwareSerial port(4, 3);
TinyGPSPlus gps;

void setup() {
  Serial.begin(115200);
  port.begin(9600);
}

void loop() {
  while (port.available()) gps.encode(port.read());
  if (gps.location.isUpdated()) {
    Serial.print(gps.location.lat(), 6);
    Serial.print(", ");
    Serial.println(gps.location.lng(), 6);
  }
}`,
    [
      ['TX', 'D4'],
      ['RX', 'D3'],
      ['VCC', '5V'],
      ['GND', 'GND'],
    ],
  ),
  bluetooth: arduino(
    `#include <SoftwareSerial.h>

SoftwareSerial phone(10, 11);

void setup() {
  phone.begin(9600);
  pinMode(LED_BUILTIN, OUTPUT);
}

void loop() {
  if (!phone.available()) return;
  char command = phone.read();
  digitalWrite(LED_BUILTIN, command == '1');
}`,
    [
      ['TXD', 'D10'],
      ['RXD', 'D11'],
      ['VCC', '5V'],
      ['GND', 'GND'],
    ],
  ),
  rs485: arduino(
    `const int direction = 2;

void setup() {
  Serial.begin(9600);
  pinMode(direction, OUTPUT);
}

void loop() {
  digitalWrite(direction, HIGH);
  Serial.println("hello bus");
  Serial.flush();
  digitalWrite(direction, LOW);
  delay(1000);
}`,
    [
      ['DI', 'TX'],
      ['RO', 'RX'],
      ['DE', 'D2'],
      ['RE', 'D2'],
    ],
  ),
  mp3: arduino(
    `#include <DFRobotDFPlayerMini.h>
#include <SoftwareSerial.h>

SoftwareSerial port(10, 11);
DFRobotDFPlayerMini player;

void setup() {
  port.begin(9600);
  player.begin(port);
  player.volume(20);
  player.play(1);
}

void loop() {}`,
    [
      ['TX', 'D10'],
      ['RX', 'D11'],
      ['VCC', '5V'],
      ['GND', 'GND'],
    ],
    'نام فایل‌ها را 0001.mp3 و 0002.mp3 بگذارید.',
  ),
  rtc: arduino(
    `#include <RTClib.h>

RTC_DS3231 clock;

void setup() {
  Serial.begin(9600);
  clock.begin();
  if (clock.lostPower()) clock.adjust(DateTime(F(__DATE__), F(__TIME__)));
}

void loop() {
  Serial.println(clock.now().timestamp());
  delay(1000);
}`,
    i2c,
  ),
  sd: arduino(
    `#include <SD.h>

void setup() {
  SD.begin(4);
  File file = SD.open("log.txt", FILE_WRITE);
  file.println(millis());
  file.close();
}

void loop() {}`,
    [
      ['CS', 'D4'],
      ['SCK', 'D13'],
      ['MOSI', 'D11'],
      ['MISO', 'D12'],
    ],
  ),
  imu: arduino(
    `#include <Wire.h>

const int address = 0x68;

void setup() {
  Serial.begin(9600);
  Wire.begin();
  Wire.beginTransmission(address);
  Wire.write(0x6B);
  Wire.write(0);        // بیدار شدن ماژول
  Wire.endTransmission();
}

void loop() {
  Wire.beginTransmission(address);
  Wire.write(0x3B);
  Wire.endTransmission(false);
  Wire.requestFrom(address, 2);
  int16_t x = Wire.read() << 8 | Wire.read();
  Serial.println(x / 16384.0);
  delay(50);
}`,
    i2c,
  ),
  thermocouple: arduino(
    `#include <max6675.h>

MAX6675 sensor(6, 5, 4);

void setup() {
  Serial.begin(9600);
}

void loop() {
  Serial.println(sensor.readCelsius());
  delay(500);
}`,
    [
      ['SCK', 'D6'],
      ['CS', 'D5'],
      ['SO', 'D4'],
      ['VCC', '5V'],
      ['GND', 'GND'],
    ],
  ),
  encoder: arduino(
    `volatile long steps = 0;

void turned() {
  steps += digitalRead(3) ? 1 : -1;
}

void setup() {
  Serial.begin(9600);
  pinMode(2, INPUT_PULLUP);
  pinMode(3, INPUT_PULLUP);
  attachInterrupt(digitalPinToInterrupt(2), turned, FALLING);
}

void loop() {
  Serial.println(steps);
  delay(100);
}`,
    [
      ['CLK', 'D2'],
      ['DT', 'D3'],
      ['+', '5V'],
      ['GND', 'GND'],
    ],
  ),
  scale: arduino(
    `#include <HX711.h>

HX711 scale;

void setup() {
  Serial.begin(9600);
  scale.begin(3, 2);
  scale.set_scale(420.0);   // با وزنهٔ معلوم تنظیم کنید
  scale.tare();
}

void loop() {
  Serial.println(scale.get_units(5), 1);
}`,
    [
      ['DT', 'D3'],
      ['SCK', 'D2'],
      ['VCC', '5V'],
      ['GND', 'GND'],
    ],
  ),
  flow: arduino(
    `volatile int pulses = 0;

void setup() {
  Serial.begin(9600);
  attachInterrupt(digitalPinToInterrupt(2), [] { pulses++; }, RISING);
}

void loop() {
  pulses = 0;
  delay(1000);
  Serial.print(pulses / 7.5);
  Serial.println(" L/min");
}`,
    [
      ['قرمز', '5V'],
      ['زرد', 'D2'],
      ['مشکی', 'GND'],
    ],
  ),
  finger: arduino(
    `#include <Adafruit_Fingerprint.h>
#include <SoftwareSerial.h>

SoftwareSerial port(2, 3);
Adafruit_Fingerprint reader(&port);

void setup() {
  Serial.begin(9600);
  reader.begin(57600);
}

void loop() {
  if (reader.getImage() != FINGERPRINT_OK) return;
  if (reader.image2Tz() != FINGERPRINT_OK) return;
  if (reader.fingerFastSearch() == FINGERPRINT_OK) Serial.println(reader.fingerID);
}`,
    [
      ['TX', 'D2'],
      ['RX', 'D3'],
      ['VCC', '3.3V'],
      ['GND', 'GND'],
    ],
  ),
  gpiozero: {
    language: 'language-python',
    code: `from gpiozero import LED
from time import sleep

led = LED(17)

while True:
    led.toggle()
    sleep(0.5)`,
    wiring: [
      ['LED +', 'GPIO17'],
      ['LED -', 'GND'],
    ],
    hint: 'مقاومت ۳۳۰ اهم را با LED سری کنید.',
  },
  micropython: {
    language: 'language-micropython',
    code: `from machine import Pin
from time import sleep

led = Pin(25, Pin.OUT)

while True:
    led.toggle()
    sleep(0.5)`,
    wiring: [],
  },
};
