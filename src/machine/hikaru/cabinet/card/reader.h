// The card reader CRP-1231BR-10 with its dispenser, on the MIE's second serial channel.
//
//     CardReader reader(trace);
//     reader.set_card_folder(folder);          // the folder for new cards
//     reader.set_card_in_hand(path);           // the player chooses a card
//     if (reader.insert_from_hand()) ...       // pushes the card into the open slot
//     if (reader.take_card() == ...) ...       // takes the card that the game has ejected
//
// The game sends commands and fetches each answer with ENQ. Bytes outside frames: ENQ 05, ACK 06, NAK 15.
//
//     02 LEN command x x x data 03 BCC         from the game; x can be anything
//     02 LEN command status S1 S2 data 03 BCC  the answer
//
// LEN counts the bytes after it. BCC is the XOR of all bytes from LEN to the 03. Parameters and results are
// characters, such as "1".
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <utility>

#include "machine/chips/mie/host.h"
#include "machine/hikaru/cabinet/card/file.h"

namespace ivra {

class CardReader final : public MieSerialDevice {
public:
    explicit CardReader(bool trace = false) : trace_(trace) { reset(); }
    CardReader(const CardReader&) = delete;
    ~CardReader() override;  // saves a card that is still in the reader

    void reset();  // the card stays where it is

    // --- The MIE's side: reader.cpp
    void receive(uint8_t byte) override;
    bool has_output() const override { return output_.count != 0; }
    uint8_t take_output() override;

    // --- The player's side: player.cpp
    enum class Position : uint8_t {
        NoCard,
        AtSlot,     // the player can take the card
        NotRead,    // inside, after a failed read
        Dispensed,  // a new card, inside
        Inside
    };
    enum class Taken : uint8_t {
        IntoHand,
        Lost,    // there is no folder to save the new card in
        Refused  // the card's file cannot be written, so the card stays in the slot
    };
    Position position() const { return position_; }
    bool is_slot_open() const { return slot_open_; }
    bool card_in_hand() const { return !card_file_.empty() && (position_ == Position::NoCard || is_new_); }
    const std::string& card_file() const { return card_file_; }  // the card's file; empty if there is no card

    void set_card_folder(const std::string& folder) { card_folder_ = folder; }
    const std::string& card_folder() const { return card_folder_; }
    bool set_card_in_hand(const std::string& path);  // false while the current card is in the reader
    bool insert_from_hand();  // false if there is no readable card, or the slot is closed or occupied
    Taken take_card();

    template <class Visitor>
    void visit_state(Visitor& v);  // 1,265 bytes

private:
    template <size_t most>
    struct Bytes {
        std::array<uint8_t, most> bytes{};
        uint16_t count = 0;

        void add(uint8_t byte) {
            if (count < most) bytes[count++] = byte;
        }
        void set(std::span<const uint8_t> all) {
            count = static_cast<uint16_t>(std::min(all.size(), most));
            std::copy_n(all.begin(), count, bytes.begin());
        }
        operator std::span<const uint8_t>() const { return {bytes.data(), count}; }

        template <class Visitor>
        void visit_state(Visitor& v) {
            v(bytes);
            v.range(count, 0u, most);
        }
    };

    struct Reply {
        static constexpr std::array<uint8_t, 2> done = {'0', '0'}, refused = {'0', '2'},
                                                no_card_yet = {'0', '4'}, not_read = {'1', '0'};
        uint8_t command = 0;
        std::array<uint8_t, 2> result{};
        Bytes<248> data{};

        template <class Visitor>
        void visit_state(Visitor& v) {
            v(command, result, data);
        }
    };

    // --- reader.cpp: the protocol between the game and the reader
    void receive_outside_frame(uint8_t byte);
    void take_frame(std::span<const uint8_t> frame);
    void answer(bool enquired);
    void answer_while_waiting(bool enquired);
    void run(std::span<const uint8_t> command);
    void reply_with(const Reply& reply);
    void send_reply();
    void send_control(uint8_t byte, const char* name);
    uint8_t status();
    [[gnu::format(printf, 2, 0)]] void complain_of_frame(const char* format, unsigned value);
    void trace_control(const char* direction, const char* name) const;
    void trace_frame(const char* direction, std::span<const uint8_t> bytes) const;

    // --- commands.cpp. A command is a code of one byte, then its data.
    Reply reply_to(std::span<const uint8_t> command);
    Reply read_tracks(std::span<const uint8_t> data);
    bool write_tracks(std::span<const uint8_t> data);
    bool eject();
    bool dispense();
    bool move_slot(bool open);

    // --- player.cpp
    bool has_card() const { return position_ != Position::NoCard; }
    bool update_file();
    bool give_file();
    uint64_t fingerprint_of(const std::optional<Card>& there) const;

    Card card_{};  // the card in the reader
    Position position_ = Position::NoCard;
    bool is_new_ = false;  // the card has no file yet
    bool ejected_ = false;
    bool slot_open_ = false;

    std::string card_folder_, card_file_;
    uint64_t file_fingerprint_ = 0;  // of the card's file as it was last read or written

    Bytes<256> received_;          // the start of a frame that is not complete yet
    Bytes<249> command_;           // the command that the reader runs at the next ENQ
    bool waits_for_card_ = false;  // the reader needs a card before it can finish command_
    Bytes<11> command_meanwhile_;  // a command received while the reader waits for a card
    Reply reply_;
    bool reply_sent_ = false;
    Bytes<258> output_;

    const bool trace_;
    bool complained_of_frame_ = false;
};

template <class Visitor>
void CardReader::visit_state(Visitor& v) {
    for (CardTrack& track : card_.tracks) v(track);
    v.range(position_, Position::NoCard, Position::Inside);
    v(is_new_, ejected_, slot_open_, file_fingerprint_);
    v(received_, command_, waits_for_card_, command_meanwhile_, reply_, reply_sent_, output_);
}

}  // namespace ivra
